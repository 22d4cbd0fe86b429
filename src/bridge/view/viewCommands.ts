/*
 * Builds the table of commands that the host sends without expecting an answer. Each command reads
 * its fields from the payload and passes them to the view, its element, the annotation layers or
 * the sync media player. Renderers are known to the host by number and to the view by name, so the
 * number as text serves as the name throughout. As nobody hears of a failure here, unknown ids,
 * types and option names are logged where they are looked for.
 */
import { Logger } from "../../core/logging/Logger.ts";
import type { ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderPublication } from "../../engine/contracts/publication.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import { completeReaderViewOptions } from "../../engine/view/readerViewOptions.ts";
import type { AnnotationLayerChannel } from "../AnnotationLayerChannel.ts";
import { NativeSdkError } from "../bridgeErrors.ts";
import type { BridgePayload } from "../envelopes.ts";
import { findReaderDocuments } from "../findReaderDocuments.ts";
import {
	readFlag,
	readList,
	readNumber,
	readOptionalNumber,
	readOptionalRecord,
	readOptionalText,
	readRecord,
	readText,
} from "../payloadFields.ts";
import type { SyncMediaChannel } from "../SyncMediaChannel.ts";
import { warnOfUnexpectedOptions } from "../unexpectedNames.ts";
import { createRenderer } from "./createRenderer.ts";
import type { MainViewElement } from "./MainViewElement.ts";
import { createCustomContentOnLoadError } from "./retryContent.ts";

type ViewCommand = (payload: BridgePayload) => void;

/** What the host tells the view to do without waiting for an answer, by message type. */
export function createViewCommands(
	view: ReaderView,
	element: MainViewElement,
	readerPublications: ReadonlyMap<number, IReaderPublication>,
	annotationLayers: Pick<AnnotationLayerChannel, "createAnnotationLayer" | "destroyAnnotationLayer">,
	syncMediaChannel: Pick<SyncMediaChannel, "getSyncMediaPlayer">,
): ReadonlyMap<string, ViewCommand> {
	// Id 7 finds the renderer named "7", the name that addRenderer gave it.
	const findRenderer = (record: object) => view.getRendererByName(String(readNumber(record, "rendererId")));
	const commands: Record<string, ViewCommand> = {
		IViewAddRendererNotification: (payload) => addRenderer(view, payload),
		IViewRemoveRendererNotification(payload) {
			const renderer = findRenderer(payload);
			if (renderer) {
				view.removeRenderer(renderer);
			} else {
				const message = `Unable to remove renderer by id ${payload.rendererId}`;
				Logger.logError(new NativeSdkError("RENDERER_ID_NOT_FOUND", message));
			}
		},
		// An id without a renderer leaves the active one in place.
		IViewSetActiveRendererNotification(payload) {
			const renderer = findRenderer(payload);
			if (renderer) {
				view.setActiveRenderer(renderer);
			}
		},
		IViewSetResponsiveNotification: () => view.setResponsiveRendererSelectionEnabled(true),
		IViewSetRendererOptionsNotification(payload) {
			const configuration = readRecord(payload, "configuration");
			const options = readOptionalRecord(configuration, "options");
			const renderer = findRenderer(configuration);
			// A message without options changes nothing, even if the renderer exists.
			if (options && renderer) {
				// Just warns: names that the renderer doesn't know are still handed to setOptions
				// below.
				warnOfUnexpectedOptions(options, renderer.getOptions());
				// Its id must lead to it afterwards, too.
				renderer.setOptions({ ...options, name: renderer.getName() });
			}
		},

		IViewSetReaderDocumentsNotification: (payload) =>
			view.setReaderDocuments(
				findReaderDocuments(readList(payload, "readerPublicationDocumentIndexes"), readerPublications),
			),
		IViewSetViewOptionsNotification(payload) {
			const options = readRecord(payload, "options");
			// Not the present ones: a palette that the host gave in part has not all names.
			warnOfUnexpectedOptions(options, completeReaderViewOptions({}));
			// Gets the record as it came, not completed with the defaults that served for the
			// warnings.
			view.setOptions(options);
		},
		IViewSetMarginsNotification: (payload) =>
			element.setMargins({
				left: readNumber(payload, "left"),
				top: readNumber(payload, "top"),
				right: readNumber(payload, "right"),
				bottom: readNumber(payload, "bottom"),
			}),
		IViewRefreshNotification: (payload) => view.refresh(readFlag(payload, "forced")),
		IViewSetRefreshOnResizeEnabledNotification: (payload) =>
			element.setRefreshOnResize(readFlag(payload, "enabled")),
		IViewAddCustomCssNotification(payload) {
			// Each message adds one more style element to the head of the reader page. Earlier
			// ones stay, so of two rules with equal weight the one sent later wins.
			const style = document.createElement("style");
			style.textContent = readText(payload, "css");
			document.head.append(style);
		},

		IViewCreateAnnotationLayerNotification: (payload) =>
			annotationLayers.createAnnotationLayer(readNumber(payload, "layerId")),
		IViewDestroyAnnotationLayerNotification: (payload) =>
			annotationLayers.destroyAnnotationLayer(readNumber(payload, "layerId")),
		IViewSetSyncMediaPlayerNotification(payload) {
			const playerId = readOptionalNumber(payload, "playerId");
			// Null, for a message without a player id, goes to the view as it is and isn't looked
			// up in the channel.
			view.setSyncMediaPlayer(playerId === null ? null : syncMediaChannel.getSyncMediaPlayer(playerId));
		},

		IViewSetContentSelectionEnabledNotification: (payload) =>
			view.setContentSelectionEnabled(readFlag(payload, "enabled")),
		IViewClearContentSelectionNotification: () => view.clearContentSelection(),
		IViewSetAllowedGestureTypesNotification: (payload) =>
			view.setAllowedGestureTypes(readList(payload, "allowedGestureTypes") as ReaderViewGestureType[]),
		IViewSetContentDocumentEventHandlersEnabledNotification: (payload) =>
			view.setScriptedContentDocumentEventHandlersEnabled(readFlag(payload, "enabled")),

		// For this and the next two commands, a message without html passes null on instead of
		// content.
		IViewSetContentOnLoadingNotification: (payload) => view.setContentOnLoading(readHtml(payload)),
		IViewSetContentOnEmptyPageNotification: (payload) => view.setContentOnEmptyPage(readHtml(payload)),
		IViewSetContentOnActiveRendererMissingNotification: (payload) =>
			view.setContentOnActiveRendererMissing(readHtml(payload)),
		IViewSetContentOnLoadErrorNotification(payload) {
			const html = readOptionalText(payload, "html");
			// Applies when the host sends html but no text for the button.
			const buttonText = readOptionalText(payload, "buttonText") ?? "Retry";
			view.setContentOnLoadError(html && createCustomContentOnLoadError(view, html, buttonText));
		},
	};
	// A map finds just the names listed above. A lookup in the plain object would also find
	// inherited ones, so that a message of type "toString" would run a function that is no
	// command.
	return new Map(Object.entries(commands));
}

/** An empty text is content too: it shows nothing. */
function readHtml(payload: BridgePayload): string | null {
	// Told by type and not by truth, so "" stays "", while a missing field or a number becomes
	// null.
	return typeof payload.html === "string" ? payload.html : null;
}

function addRenderer(view: ReaderView, payload: BridgePayload): void {
	const configuration = readRecord(payload, "configuration");
	// The name has to be made in the same way as in findRenderer, or later commands would miss
	// this renderer.
	const name = String(readNumber(configuration, "rendererId"));
	const type = readText(configuration, "type");
	if (view.getRendererByName(name)) {
		Logger.logError(new NativeSdkError("RENDERER_ID_ALREADY_IN_USE"));
	}
	const options = readOptionalRecord(configuration, "options");
	// The name comes after the spread, so an option called "name" can't replace the id.
	const renderer = createRenderer(type, { ...options, name });
	if (renderer) {
		// The names to compare with come from a second renderer, made with nothing but the name
		// and then dropped. The one to be added has already been given the host's options, so its
		// own options are no independent list of what is known.
		warnOfUnexpectedOptions(options, createRenderer(type, { name })?.getOptions() ?? {});
		// The rule lies beside the configuration in the payload, not within it like the other
		// fields.
		view.addRenderer(renderer, readOptionalText(payload, "mediaQueryRule"));
	} else {
		Logger.logError(`Unknown renderer type: ${type}`);
	}
}
