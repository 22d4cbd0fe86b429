/*
 * Builds the list of behaviours for a document shown in a frame of the page's own origin. Each
 * entry joins a test for elements, or the root element, with a function that makes the behaviour
 * for a match. Options, the palette and the kind of document decide which entries are present, and
 * the last filter drops those that were switched off. Pointer, key, selection and copy listeners
 * get at the frame through content made from the root's window, and share one events object with
 * the click and media behaviours.
 */
import { findAllInDocument, getAttribute, windowOf } from "../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import { isWebKit } from "../../../core/platform/isWebKit.ts";
import { ContextMenuBlocker, DragStartBlocker } from "../../../engine/input/blockingBehaviours.ts";
import { FrameCopies } from "../../../engine/input/FrameCopies.ts";
import { FrameKeys } from "../../../engine/input/FrameKeys.ts";
import { FramePointers } from "../../../engine/input/FramePointers.ts";
import { FrameSelection } from "../../../engine/input/FrameSelection.ts";
import type { FrameListener, FrameWindow } from "../../../engine/input/frameContent.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import {
	InlineAnimationBehaviour,
	PauseAnimationStylesheetBehaviour,
	TransitionStylesheetBehaviour,
} from "../behaviours/animationBehaviours.ts";
import { forElements, forFirstElement, forRootElement } from "../behaviours/behaviourFactories.ts";
import {
	ChildIframeSourceBehaviour,
	iframeSourceAttribute,
} from "../behaviours/ChildIframeSourceBehaviour.ts";
import { ClickBehaviour } from "../behaviours/ClickBehaviour.ts";
import { DocumentBackgroundColorBehaviour } from "../behaviours/DocumentBackgroundColorBehaviour.ts";
import { DocumentEngineEvents } from "../behaviours/DocumentEngineEvents.ts";
import { createDocumentFrameContent } from "../behaviours/documentFrameContent.ts";
import type { IElementBehaviourFactory } from "../behaviours/ElementBehaviourRegistry.ts";
import { ListenerBehaviour } from "../behaviours/ListenerBehaviour.ts";
import { MediaProgress } from "../behaviours/MediaProgress.ts";
import { MediaSourceBehaviour } from "../behaviours/MediaSourceBehaviour.ts";
import { PictureDecodingBehaviour } from "../behaviours/PictureDecodingBehaviour.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { mediaElements } from "../dom/mediaElements.ts";
import { BodyAriaHiddenBehaviour } from "../layout/page/BodyAriaHiddenBehaviour.ts";
import { getPalette } from "../night/getPalette.ts";
import { InkGroundBehaviour } from "../night/InkGroundBehaviour.ts";
import { findInkGround } from "../night/inkGrounds.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** Everything that a document without scripts does, in the order in which it is done. */
export function createSameOriginBehaviourFactories(
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
	options: IEpubReaderPublicationOptions,
	reportBackgroundColor: (color: string) => void,
): IElementBehaviourFactory[] {
	// One object for the whole document: the media sources, the click behaviour and every frame
	// content made below get this same one.
	const events = new DocumentEngineEvents(processedDocument, locatorContext);
	const context = processedDocument.getContext();
	const transitions = processedDocument.getTransitionStylesheet();
	// Used twice: to find the ink ground, and for the light background that
	// DocumentBackgroundColorBehaviour gets. That behaviour is made without a palette too and then
	// gets undefined.
	const palette = getPalette(processedDocument.getReaderDocument(), context, options);
	// A null palette is passed on as a null ink ground, which leaves out InkGroundBehaviour
	// further down.
	const inkGround = palette && findInkGround(palette);
	const mediaSources = processedDocument.getMediaSourceFactory();
	// Read once, while the list is built, so switching mouse swipes on later adds no drag blocker
	// here. The clipboard options differ: FrameCopies gets a function that reads them at each
	// call.
	const isMouseSwipeAllowed =
		context.getReaderViewOptions().gestureOptions.swipeNavigation.pointerTypes.mouse;
	// Only presence counts, so an attribute with an empty value passes as well.
	const hasAttribute = (name: string) => (element: Element) => getAttribute(element, name) !== null;
	const isTransitioned = hasAttribute("data-lumestra-css-transition");
	const isAnimated = hasAttribute("data-lumestra-css-animation-original");
	// Tested before hasAnimations, so that the search through the whole document is made only for
	// elements that carry this attribute.
	const isPausing = hasAttribute("data-lumestra-css-pause-animation");
	// Each call makes a new content for the same window. It throws when the document has no
	// window, so it may run only once the document is in its frame.
	const getContent = (root: Element) =>
		createDocumentFrameContent(getWindow(root), events, options.includeContentLocationInPointerMoveEvents);
	// Two functions deep on purpose: the outer one runs for the root element, the inner one is
	// left to ListenerBehaviour to call. Until then neither the listener nor its frame content
	// exists. ClickBehaviour doesn't go through here, so its content is made together with the
	// behaviour.
	const listen = (createListener: (root: Element) => FrameListener) =>
		forRootElement((root) => new ListenerBehaviour(() => createListener(root)));
	// The unused first parameter keeps the place of the element, since tests are called with the
	// element and then its local name.
	const isPlayer = (_element: Element, localName: string) => localName === "audio" || localName === "video";

	// Entries that don't apply stand here as false or null and are filtered out at the end. The
	// filter keeps objects only, and needs its own check for null because typeof null is "object"
	// too. A factory written as a bare function would be dropped without a word.
	return [
		forElements(
			(element) => isTransitioned(element) || isAnimated(element),
			(element) => new InlineAnimationBehaviour(element),
		),
		forFirstElement(
			(element) => isPausing(element) && hasAnimations(element),
			(element) => new PauseAnimationStylesheetBehaviour(element),
		),
		listen(
			(root) =>
				new FrameCopies(getWindow(root), () => options.clipboardOptions, getContent(root).getSelectedText),
		),
		transitions &&
			forFirstElement(
				(_element, localName) => localName === "head",
				(head) => new TransitionStylesheetBehaviour(head, transitions),
			),
		options.preventDefaultContextMenuOnMediaElements &&
			forElements(
				(_element, localName) => mediaElements.has(localName),
				(element) => new ListenerBehaviour(() => new ContextMenuBlocker(element)),
			),
		options.preventDefaultContextMenu && listen((root) => new ContextMenuBlocker(root)),
		// A dragged text or picture would take the pointer away from the swipe.
		(options.preventDragAndDropActions || isMouseSwipeAllowed) &&
			listen((root) => new DragStartBlocker(root)),
		mediaSources &&
			forElements(
				isPlayer,
				(element) => new MediaSourceBehaviour(element as HTMLMediaElement, mediaSources, events),
			),
		forElements(isPlayer, (element) => new MediaProgress(element as HTMLMediaElement, processedDocument)),
		listen((root) => new FramePointers(getContent(root))),
		forRootElement((root) => new ClickBehaviour(root, getContent(root), events)),
		listen((root) => new FrameKeys(getContent(root))),
		listen((root) => new FrameSelection(getContent(root))),
		forRootElement(
			(root) =>
				new DocumentBackgroundColorBehaviour(
					root.ownerDocument,
					reportBackgroundColor,
					palette?.backgroundLight,
				),
		),
		inkGround !== null &&
			forRootElement((root) => new InkGroundBehaviour(root, processedDocument, inkGround)),
		// WebKit would keep all that was decoded ahead, hundreds of megabytes after some pages.
		!isWebKit() &&
			!processedDocument.getReaderDocument().isReflowable() &&
			forRootElement((root) => new PictureDecodingBehaviour(root, processedDocument)),
		forFirstElement(
			(element) => element === contentRootOf(element.ownerDocument),
			(body) => new BodyAriaHiddenBehaviour(body as HTMLElement, context.getRenderer()),
		),
		forElements(
			(element, localName) => localName === "iframe" && getAttribute(element, iframeSourceAttribute) !== null,
			(element) =>
				new ChildIframeSourceBehaviour(element, options.remoteResourcesNonScriptedDocumentsOptions),
		),
	].filter((factory) => typeof factory === "object" && factory !== null);
}

/**
 * Turns a missing window into an error at once, so that callers can rely on getting one.
 */
function getWindow(root: Element): FrameWindow {
	const frameWindow = windowOf(root.ownerDocument);
	if (!frameWindow) {
		throw new InternalError("The document is not shown");
	}
	return frameWindow;
}

/**
 * Most chapters have none. Letting them begin anew has a browser work out the styles of all elements twice, for a second or
 * more where there are tens of thousands.
 */
function hasAnimations(pauseElement: Element): boolean {
	// Goes from cheap to costly. A linked stylesheet counts as having animations, since its text
	// can't be seen here, and so does one with any text, even a blank. Only for an empty element
	// without href is the document searched: one marked element gives true, none gives false.
	return (
		getAttribute(pauseElement, "href") !== null ||
		pauseElement.textContent !== "" ||
		findAllInDocument(pauseElement.ownerDocument, "[data-lumestra-css-animation-original]").length > 0
	);
}
