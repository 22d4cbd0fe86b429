/*
 * Builds the complete default options of an EPUB publication, with a default locator URL made from
 * the given hash signature. Nested objects and lists are created on each call, and the shared
 * reflow plugin defaults go through copyOptions, so that publications don't work on one common
 * record.
 */
import { copyOptions } from "../../core/options/mergeOptions.ts";
import {
	EpubPageCountEstimationAlgorithmType,
	EpubRemoteResourcePolicyType,
	type IEpubReaderPublicationOptions,
	type IRemoteResourcePolicy,
} from "../contracts.ts";
import { defaultActiveClass, defaultPlaybackClass } from "../documents/behaviours/mediaOverlayMarks.ts";
import { defaultReflowPluginOptions } from "./reflow/pluginDefaults.ts";

/** A new record for every publication. */
export function createDefaultEpubReaderPublicationOptions(
	hashSignature: string,
): IEpubReaderPublicationOptions {
	// Scripts are allowed by default, while remote resources are denied to scripted and unscripted
	// documents alike. FILE_SIZE is also what createPageCountEstimator falls back to.
	return {
		additionalLocatorUrls: [],
		preventDragAndDropActions: false,
		allowDocumentScripting: true,
		clipboardOptions: { allowCopy: true, textToAppendOnCopy: null, textToPrependOnCopy: null },
		customPublicationCss: { injectionPointEnd: [], injectionPointStart: [] },
		defaultLocatorUrl: `com.lumestra.epub.signature:${hashSignature}`,
		elementWhitelistOptions: { attributeNames: [], tagNames: [] },
		enableMediaStreaming: false,
		fixedLayoutStyleOptions: { allowFontSetCustomization: false, allowPaletteCustomization: false },
		includeContentLocationInPointerMoveEvents: false,
		mediaOverlayOptions: {
			activeElementAncestorClass: null,
			fallbackActiveElementClass: defaultActiveClass,
			fallbackPlaybackActiveClass: defaultPlaybackClass,
		},
		pageCountEstimationAlgorithm: { type: EpubPageCountEstimationAlgorithmType.FILE_SIZE },
		preventDefaultContextMenuOnMediaElements: false,
		preventDefaultContextMenu: false,
		reflowOptions: {
			plugins: copyOptions(defaultReflowPluginOptions),
			removeTopMarginsOnFragmentedElements: false,
		},
		remoteResourcesScriptedDocumentsOptions: createDenyingPolicy(),
		remoteResourcesNonScriptedDocumentsOptions: createDenyingPolicy(),
		textSplitOptions: { enableTextSplit: false, maxTextNodeLength: 5000 },
	};
}

/**
 * Called once for each policy field, so that the two don't share a whitelistDirectives array; an
 * entry pushed to one would otherwise turn up in the other.
 */
function createDenyingPolicy(): IRemoteResourcePolicy {
	return { policyType: EpubRemoteResourcePolicyType.DENY_ALL, whitelistDirectives: [] };
}
