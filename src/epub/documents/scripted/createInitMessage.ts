/*
 * Gathers what a scripted document needs at its start into one INIT message, from the reader's
 * options, the document's context, the publication and the storage. It all happens synchronously,
 * so the message shows the state at the moment of the call, and a later change to the stored items
 * or the page scale isn't in it. Whether remote resources are allowed is decided by one function,
 * which the entries for child frames use as well, so a document and its frames get the same
 * answer.
 */
import { ContentDocumentLayout } from "../../../core/publication/enumerations.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { ReadingSystemUtils } from "../../../engine/ReadingSystemUtils.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { getMediaOverlayClasses } from "../behaviours/mediaOverlayMarks.ts";
import type { EpubPublicationStorage } from "../EpubPublicationStorage.ts";
import { getPalette } from "../night/getPalette.ts";
import { findInkGround } from "../night/inkGrounds.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { isAnyRemoteAllowed } from "../preparation/scripts/iframeScripting.ts";
import type { SerializedDomNode } from "../preparation/scripts/serializedDomNodes.ts";
import { type ChildIframeEntry, IFrameMessageType, type InitMessage } from "./iframeMessages.ts";

/** A prepared document with what its view adds to it in the frame. */
export interface ScriptedDocumentContent {
	readonly processedDocument: IProcessedDocument;
	readonly locatorContext: IEpubLocatorContext;
	readonly options: IEpubReaderPublicationOptions;
	readonly storage: EpubPublicationStorage;
	/**
	 * Sent only where the options allow document scripting; otherwise the message carries an empty
	 * list whatever stands here.
	 */
	readonly scripts: SerializedDomNode[];
	readonly styleDefs: SerializedDomNode[];
	/** A whole document that flows: its layout has to be fixed, and its frame is as high as it is. */
	readonly isReflowable: boolean;
}

/** Everything that the document must know before it is put together. */
export function createInitMessage(
	{ processedDocument, options, storage, scripts, styleDefs, isReflowable }: ScriptedDocumentContent,
	childIframes: ChildIframeEntry[] | null,
	inputKey: string,
): InitMessage {
	// This one option sets two fields that have to agree: when it is false, disableScripts is true
	// and the list of scripts is empty.
	const { allowDocumentScripting, clipboardOptions } = options;
	const context = processedDocument.getContext();
	const readerView = context.getReaderView();
	const readerDocument = processedDocument.getReaderDocument();
	const provider = processedDocument.getPublicationResources().getResourceProvider();
	// A document without dimensions of its own has nothing to be fitted to the page, so its scale
	// factor is 1.
	const viewport = processedDocument.getViewportDimensions();
	const mediaOverlayClasses = getMediaOverlayClasses(readerDocument.getReaderPublication());
	// Without a palette the ink ground is null too, and findInkGround isn't called.
	const palette = getPalette(readerDocument, context, options);
	// Mouse swiping also turns on preventDragAndDropActions, even where the host left that option
	// off: false in the options and true here gives true. Both gestures start with the same
	// pressed movement, and a native drag would take the pointer events away from the swipe.
	const isMouseSwipeAllowed =
		context.getReaderViewOptions().gestureOptions.swipeNavigation.pointerTypes.mouse;
	// The layout style follows the layout that the source document declares, while the layout
	// fixes follow isReflowable from the caller. The two are separate inputs, so one can't be
	// derived from the other. When nothing is stored yet, the local storage goes out as the JSON
	// text of an empty object, which the receiver can parse like any other.
	return {
		type: IFrameMessageType.INIT,
		allowCopy: clipboardOptions.allowCopy,
		isMouseSwipeNavigationAllowed: isMouseSwipeAllowed,
		allowRemoteResources: areRemoteResourcesAllowed(options),
		baseUrl: URLUtils.getOriginAndPath(processedDocument.getContentUrl()),
		body: null,
		childIframes,
		disableScripts: !allowDocumentScripting,
		forceTouchEvents: ReadingSystemUtils.isTouchEventsForced(readerView.getReadingSystemEngine()),
		hasIframes: processedDocument.needsScriptingForIframes(),
		includeContentLocationInPointerMoveEvents: options.includeContentLocationInPointerMoveEvents,
		inkGround: palette && findInkGround(palette),
		inputKey,
		layoutStyle:
			readerDocument.getSourceContentDocument().getLayout() === ContentDocumentLayout.REFLOWABLE
				? "scrolling"
				: "paginated",
		mediaOverlayActiveElementClass: mediaOverlayClasses.active,
		mediaOverlayAncestorElementClass: mediaOverlayClasses.ancestor ?? "",
		mediaOverlayPlaybackActiveClass: mediaOverlayClasses.playback,
		needsReflowableLayoutFixes: isReflowable,
		preventDefaultContextMenuOnMediaElements: options.preventDefaultContextMenuOnMediaElements,
		preventDefaultContextMenu: options.preventDefaultContextMenu,
		preventDragAndDropActions: options.preventDragAndDropActions || isMouseSwipeAllowed,
		publicationLocalStorage: storage.getStorageState().localStorage ?? "{}",
		publicationStorageSizeLimit: storage.getStorageSizeLimit(),
		resourceProviderBaseUrl: provider.getBaseUrl()?.href,
		scaleFactor: viewport ? context.getConstrainedPageScaleFactor(viewport) : 1,
		scriptedContentDocumentEventHandlersEnabled: context.getReaderViewProperty(
			"contentDocumentEventHandlersEnabled",
		),
		scripts: allowDocumentScripting ? scripts : [],
		styleDefs,
		textToAppendOnCopy: clipboardOptions.textToAppendOnCopy ?? "",
		textToPrependOnCopy: clipboardOptions.textToPrependOnCopy ?? "",
		transitionStylesheet: processedDocument.getTransitionStylesheet(),
	};
}

/**
 * Takes the whole options object but looks only at the policy for scripted documents.
 */
export function areRemoteResourcesAllowed({
	remoteResourcesScriptedDocumentsOptions,
}: IEpubReaderPublicationOptions): boolean {
	return isAnyRemoteAllowed(remoteResourcesScriptedDocumentsOptions);
}
