import { Random } from "../../../core/digest/Random.ts";
import { firstElementChildOf } from "../../../core/dom/documentMembers.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import type { EpubPublicationStorage } from "../EpubPublicationStorage.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";
import { emptyRefusedFrames } from "./emptyRefusedFrames.ts";
import { IframeRuntimeInjector, injectIframeRuntime } from "./IframeRuntimeInjector.ts";
import { ScriptedDocumentView } from "./ScriptedDocumentView.ts";
import {
	ScriptedContentSecurityPolicyProcessor,
	setScriptedContentSecurityPolicy,
} from "./scriptedContentSecurityPolicy.ts";
import { styleScriptedDocument } from "./styleScriptedDocument.ts";

/** Whether a document needs its scripts, or ours in their place, and can have them. */
export function needsScriptedView(
	processedDocument: IProcessedDocument,
	{ allowDocumentScripting }: IEpubReaderPublicationOptions,
): boolean {
	return (
		allowDocumentScripting &&
		(processedDocument.hasScripts() || processedDocument.needsScriptingForIframes()) &&
		canRedefineReadyState()
	);
}

/** Finishes a document for a sandboxed frame, where its scripts run and reach nothing but what they are given. */
export async function prepareScriptedDocumentView(
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
	options: IEpubReaderPublicationOptions,
	storage: EpubPublicationStorage,
	isReflowable: boolean,
): Promise<ScriptedDocumentView> {
	// Pictures are shown here even where no script of the book may run, and markup can hide one from the preparation.
	const nonce = options.allowDocumentScripting ? null : Random.getRandomHexString(16);
	const [scripts] = await Promise.all([
		processedDocument.fetchScripts(),
		styleScriptedDocument(processedDocument, options),
		processedDocument.transformDocument([
			new IframeRuntimeInjector(nonce),
			new ScriptedContentSecurityPolicyProcessor(options.remoteResourcesScriptedDocumentsOptions, nonce),
		]),
	]);
	emptyRefusedFrames(processedDocument, options.remoteResourcesScriptedDocumentsOptions);
	processedDocument.applyInlineStyles();
	return new ScriptedDocumentView({
		processedDocument,
		locatorContext,
		options,
		storage,
		scripts,
		styleDefs: processedDocument.getStyleDefs(areRemoteResourcesAllowed(options)),
		isReflowable,
	});
}

/** Shows a page that was cut from a chapter and holds frames that only a script inside it can fill. */
export function createScriptedPageView(
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
	options: IEpubReaderPublicationOptions,
	storage: EpubPublicationStorage,
): ScriptedDocumentView {
	const root = processedDocument.getRootElement();
	const remotePolicy = options.remoteResourcesScriptedDocumentsOptions;
	emptyRefusedFrames(processedDocument, remotePolicy);
	const head = firstElementChildOf(root);
	if (head) {
		injectIframeRuntime(root.ownerDocument, null, head);
		setScriptedContentSecurityPolicy(root.ownerDocument, null, head, remotePolicy);
	}
	return new ScriptedDocumentView({
		processedDocument,
		locatorContext,
		options,
		storage,
		scripts: [],
		styleDefs: processedDocument.getStyleDefs(areRemoteResourcesAllowed(options)),
		isReflowable: false,
	});
}

/** The script in the frame tells the document that it is loading while the reader still puts it together. */
function canRedefineReadyState(): boolean {
	try {
		return Object.getOwnPropertyDescriptor(Document.prototype, "readyState")?.configurable === true;
	} catch {
		return false;
	}
}
