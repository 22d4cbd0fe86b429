/*
 * Pins down the JSON text of engine events, the form in which hosts read them. Fixtures shared by
 * the tests go into event constructors, while small text builders put together the string expected
 * for the same input, and one loop compares the two character by character. The events in the
 * table are created while the module loads, before the hooks run, so anything that depends on the
 * stubbed window and screen has to be computed when the record is written. The remaining tests
 * cover what the table can't: events that refuse to be written, media resources that are dropped,
 * and the flags set by preventing or stopping an event.
 */
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { Locator } from "../../../src/core/locators/Locator.ts";
import type { IContentLocation } from "../../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../../src/engine/contracts/publication.ts";
import type { ISyncMediaTimeline } from "../../../src/engine/contracts/timelines.ts";
import { ReaderViewAnnotationMouseEngineEvent } from "../../../src/engine/events/annotationEvents.ts";
import {
	NavigationIntentEngineEvent,
	PublicationMediaElementEngineEvent,
	ReaderDocumentEngineEvent,
	SelectionChangedEngineEvent,
} from "../../../src/engine/events/documentEvents.ts";
import { EngineEvent, ReaderViewEngineEvent } from "../../../src/engine/events/EngineEvent.ts";
import type { EngineEventTarget } from "../../../src/engine/events/EngineEventTarget.ts";
import {
	KeyboardEngineEvent,
	MouseEngineEvent,
	PointerEngineEvent,
} from "../../../src/engine/events/inputEvents.ts";
import { RenderablePageInternalEvent } from "../../../src/engine/events/internalReaderViewEvents.ts";
import {
	ActiveGestureTypeChangedEngineEvent,
	NavigationEndedEngineEvent,
	NavigationStartedEngineEvent,
	PageProgressionTimelineEngineEvent,
	PageProgressionTimelineRecalculatingEngineEvent,
	ReaderViewTransformEngineEvent,
	RendererScrollEngineEvent,
} from "../../../src/engine/events/readerViewEvents.ts";
import {
	SyncMediaEngineEvent,
	SyncMediaErrorEngineEvent,
	SyncMediaReaderViewSynchronizationStateChangedEngineEvent,
	SyncMediaSegmentActiveEngineEvent,
	SyncMediaSegmentDurationChangedEngineEvent,
	SyncMediaWaitingEngineEvent,
} from "../../../src/engine/events/syncMediaEvents.ts";
import {
	ContentPositionTimelineCreateProgressEngineEvent,
	SyncMediaTimelineCreateProgressEngineEvent,
} from "../../../src/engine/events/timelineProgressEvents.ts";
import type { SyncMediaReaderViewSynchronizationState } from "../../../src/engine/syncmedia/view/SyncMediaReaderViewSynchronizationState.ts";
import { SyncMediaTimelinePosition } from "../../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import type { IRenderableDocumentPage } from "../../../src/engine/view/renderableTypes.ts";
import type { ViewPageProgressionTimeline } from "../../../src/engine/view/ViewPageProgressionTimeline.ts";

// These sizes are the divisors behind the relative coordinates in the mouse records: 100 / 400 and
// 200 / 800 both give 0.25, while 500 / 1000 gives 0.5 and 500 / 2000 gives 0.25. Change a size
// and the numbers in mouseText must change with it.
beforeAll(() => {
	vi.stubGlobal("window", { addEventListener: () => {}, innerWidth: 400, innerHeight: 800 });
	vi.stubGlobal("screen", { width: 1000, height: 2000 });
});
// Puts the real globals back, so that the fake window and screen don't outlive these tests.
afterAll(() => {
	vi.unstubAllGlobals();
});

/**
 * Index 0 is chosen with care: it is falsy, so a record that shows 0 and not null proves that the
 * first document isn't mistaken for a missing one.
 */
const firstDocument = { getIndexInSpine: () => 0 } as IReaderDocument;
/**
 * Index 7 can't be confused with the 0 of the first document, which shows that a navigation intent
 * keeps its destination and its source apart.
 */
const otherDocument = { getIndexInSpine: () => 7 } as IReaderDocument;
const locator = new Locator("book:1", []);
/**
 * Spans two documents, yet the expected texts carry just index 0: a record names the first
 * document of a location and leaves out the rest. The double cast is needed because this is a
 * partial implementation.
 */
const contentLocation = {
	getLocator: () => locator,
	getReaderDocuments: () => [firstDocument, otherDocument],
	toJSON: () => locator.toJSON(),
} as Partial<IContentLocation> as IContentLocation;
/**
 * Of this view just the name reaches a record, as "readerViewName":"main". The other methods are
 * there so that the object fits where a reader view is asked for.
 */
const readerView = {
	getEngineEventListeners: () => [],
	getName: () => "main",
	getReaderDocuments: () => [firstDocument],
	goTo: () => Promise.resolve(),
};
/**
 * Has no objectType of its own. The same target is expected as ENGINE_EVENT_TARGET in a mouse
 * record and as SYNC_MEDIA_SEGMENT_TARGET in a segment record, so the type is decided by the event
 * that writes it.
 */
const target: EngineEventTarget = {
	contentLocation,
	frameworkComponent: "READER_DOCUMENT",
	mediaType: "text/html",
	nodeData: null,
};
/**
 * The counterpart without a location: locator and document index must both become null, whereas
 * the empty media type stays an empty string.
 */
const emptyTarget: EngineEventTarget = {
	contentLocation: null,
	frameworkComponent: "APP_WINDOW",
	mediaType: "",
	nodeData: null,
};
/**
 * The two methods serve different tests: toJSON supplies the text nested in the records, and
 * getResourceUrl supplies the address by which script resources are recognised.
 */
const createMediaResource = (url: string) => ({
	getResourceUrl: () => url,
	toJSON: () => ({ resourceUrl: url }),
});
/**
 * Input for the mouse, pointer, annotation and navigation intent events. Both cancelable and
 * isTrusted are true here, unlike in the other records, so mouseText has to correct these two
 * flags. The const assertion keeps the state a literal type instead of a plain string.
 */
const mouse = {
	buttons: 1,
	cancelable: true,
	clientX: 100,
	clientY: 200,
	ctrlKey: false,
	isTrusted: true,
	mediaResource: createMediaResource("https://a/b.png"),
	metaKey: true,
	pageX: 1,
	pageY: 2,
	readerDocumentEventState: "NOT_PROCESSED",
	readerView,
	screenX: 500,
	screenY: 500,
	target,
	userGenerated: true,
} as const;
/**
 * The expected keyboard text is made by stringifying this very object, so the order of the keys
 * here is also the order that the record must have. One modifier is true, to show that values are
 * carried over.
 */
const modifiers = {
	alt: false,
	altGraph: false,
	capsLock: false,
	control: false,
	meta: false,
	numLock: false,
	os: false,
	scrollLock: false,
	shift: true,
};
/**
 * Two empty segments are enough to make segment index 1, used by the player's position below, an
 * existing one.
 */
const timeline = { getSegments: () => [{}, {}] } as unknown as ISyncMediaTimeline;
/**
 * The elapsed time of 1500 and the position, segment 1 at 500 ms, are independent constants that
 * show up unchanged in ofPlayer. The object also stands in as the annotation layer, whose name
 * must not appear in the annotation's record.
 */
const syncMediaPlayer = {
	getApproximateElapsedTimeMs: () => 1500,
	getEngineEventListeners: () => [],
	getName: () => "player",
	getTimelinePosition: () => new SyncMediaTimelinePosition(timeline, 1, 500),
};

/**
 * The shared start of a record. It breaks off right after the objectType key, so a builder has to
 * continue with the quoted value. The keys up to here are the same for view events and other
 * events; the order differs after propagationStopped.
 */
const flags =
	'"cancelable":false,"defaultPrevented":false,"immediatePropagationStopped":false,"isTrusted":false,"objectType":';
/**
 * View events write type first and readerViewName after it, the reverse of ofEngine. The own part
 * is pasted in as it is, so it must begin with a comma, or be empty when the event adds nothing.
 */
const ofView = (objectType: string, type: string, own = "") =>
	`{${flags}"${objectType}","propagationStopped":false,"type":"${type}","readerViewName":"main"${own}}`;
/**
 * For events whose readerViewName comes before type. The view name is raw JSON, not a plain
 * string: the default gives an unquoted null, and a real name has to bring its own quotes, as in
 * '"main"'.
 */
const ofEngine = (objectType: string, type: string, own = "", viewName = "null") =>
	`{${flags}"${objectType}","propagationStopped":false,"readerViewName":${viewName},"type":"${type}"${own}}`;
/**
 * Player events have a null readerViewName and place the three player fields ahead of their own.
 * The position is written as offset and segment index alone; the timeline it belongs to stays out.
 */
const ofPlayer = (objectType: string, type: string, own = "") =>
	ofEngine(
		objectType,
		type,
		`,"approximateElapsedTimeMs":1500,"syncMediaPlayerName":"player","syncMediaTimelinePosition":{"offsetWithinSegmentMs":500,"segmentIndex":1}${own}`,
	);
/**
 * An empty list of selectors is still written as [], not left out.
 */
const locatorText = '{"sourceUrl":"book:1","selectors":[]}';
/**
 * The text for the target fixture under a given objectType. Its index 0 comes from the first
 * document of contentLocation.
 */
const targetText = (objectType: string) =>
	`{"frameworkComponent":"READER_DOCUMENT","locator":${locatorText},"mediaType":"text/html","nodeData":null,"objectType":"${objectType}","readerDocumentIndexInSpine":0}`;
/**
 * Spelled out in full because locator and index are null here, which targetText can't express.
 */
const emptyTargetText =
	'{"frameworkComponent":"APP_WINDOW","locator":null,"mediaType":"","nodeData":null,"objectType":"ENGINE_EVENT_TARGET","readerDocumentIndexInSpine":null}';
/**
 * Replacing with a string pattern changes the first match alone. The flags stand at the very
 * start, so the event's own flags are hit and nothing that comes later in the text. When the
 * result is nested as a relatedEvent, the surrounding navigation intent therefore keeps its false
 * flags while the mouse event inside has true ones.
 */
const mouseText = (objectType: string, type: string, own = "") =>
	ofView(
		objectType,
		type,
		`,"buttons":1,"clientX":100,"clientY":200,"ctrlKey":false,"metaKey":true,"mediaResource":{"resourceUrl":"https://a/b.png"},"pageX":1,"pageY":2,"readerDocumentEventState":"NOT_PROCESSED","relativeClientX":0.25,"relativeClientY":0.25,"relativeScreenX":0.5,"relativeScreenY":0.25,"screenX":500,"screenY":500,"target":${targetText("ENGINE_EVENT_TARGET")},"userGenerated":true,"willEmitDomEvent":false${own}`,
	)
		.replace('"cancelable":false', '"cancelable":true')
		.replace('"isTrusted":false', '"isTrusted":true');

// Hosts parse these texts: neither a key nor the order of the keys may change.
const records: [EngineEvent, string][] = [
	[new EngineEvent("canPerformGoToChanged", {}), ofEngine("ENGINE_EVENT", "canPerformGoToChanged")],
	[
		new ReaderDocumentEngineEvent("readerDocumentLoaded", { readerDocument: firstDocument, readerView }),
		ofEngine("ENGINE_EVENT", "readerDocumentLoaded", "", '"main"'),
	],
	[
		new ReaderViewEngineEvent("rendererScrollStarted", { readerView }),
		ofView("READER_VIEW_ENGINE_EVENT", "rendererScrollStarted"),
	],
	[new MouseEngineEvent("click", mouse), mouseText("MOUSE_ENGINE_EVENT", "click")],
	[
		new PointerEngineEvent("pointermove", { ...mouse, isPrimary: true, pointerId: -1, pointerType: "mouse" }),
		mouseText(
			"POINTER_ENGINE_EVENT",
			"pointermove",
			',"isPrimary":true,"pointerId":-1,"pointerType":"mouse"',
		),
	],
	[
		new KeyboardEngineEvent("keydown", {
			code: "KeyA",
			isComposing: false,
			key: "A",
			keyCode: 65,
			location: 0,
			modifiers,
			readerDocumentEventState: "PROCESSED",
			readerView,
			repeated: false,
			target: emptyTarget,
			userGenerated: true,
		}),
		ofView(
			"KEYBOARD_ENGINE_EVENT",
			"keydown",
			`,"code":"KeyA","isComposing":false,"key":"A","keyCode":65,"location":0,"modifiers":${JSON.stringify(modifiers)},"readerDocumentEventState":"PROCESSED","repeated":false,"target":${emptyTargetText},"userGenerated":true,"willEmitDomEvent":false`,
		),
	],
	[
		new PublicationMediaElementEngineEvent("mediaElementPlay", {
			currentTimeMs: 12,
			durationMs: 34,
			mediaResource: mouse.mediaResource,
			paused: false,
			readerView,
			ready: true,
			target,
		}),
		ofView(
			"PUBLICATION_MEDIA_ELEMENT_ENGINE_EVENT",
			"mediaElementPlay",
			`,"currentTimeMs":12,"durationMs":34,"mediaResource":{"resourceUrl":"https://a/b.png"},"target":${targetText("ENGINE_EVENT_TARGET")}`,
		),
	],
	[
		new SelectionChangedEngineEvent({ contentLocation, isRange: true, readerView, selectionText: "Text" }),
		ofView(
			"SELECTION_CHANGED_ENGINE_EVENT",
			"selectionChanged",
			`,"isRange":true,"locator":${locatorText},"readerDocumentIndexInSpine":0,"selectionText":"Text"`,
		),
	],
	[
		new SelectionChangedEngineEvent({
			contentLocation: null,
			isRange: false,
			readerView,
			selectionText: null,
		}),
		ofView(
			"SELECTION_CHANGED_ENGINE_EVENT",
			"selectionChanged",
			',"isRange":false,"locator":null,"readerDocumentIndexInSpine":null,"selectionText":null',
		),
	],
	[
		new NavigationIntentEngineEvent({
			locator,
			readerDocument: firstDocument,
			readerView,
			relatedEvent: new MouseEngineEvent("click", mouse),
			sourceReaderDocument: otherDocument,
		}),
		ofView(
			"NAVIGATION_INTENT_ENGINE_EVENT",
			"navigationIntent",
			`,"internalNavigation":true,"locator":${locatorText},"readerDocumentIndexInSpine":0,"relatedEvent":${mouseText("MOUSE_ENGINE_EVENT", "click")},"sourceReaderDocumentIndexInSpine":7`,
		),
	],
	[
		new NavigationIntentEngineEvent({ locator, readerView }),
		ofView(
			"NAVIGATION_INTENT_ENGINE_EVENT",
			"navigationIntent",
			`,"internalNavigation":false,"locator":${locatorText},"readerDocumentIndexInSpine":null,"relatedEvent":null,"sourceReaderDocumentIndexInSpine":null`,
		),
	],
	[
		new NavigationStartedEngineEvent({
			dueToRenderingConfigChanged: false,
			navigationAction: "GOTO",
			readerView,
			replacedOngoingNavigation: true,
		}),
		ofView(
			"NAVIGATION_STARTED_ENGINE_EVENT",
			"navigationStarted",
			',"dueToRenderingConfigChanged":false,"navigationAction":"GOTO","replacedOngoingNavigation":true',
		),
	],
	[
		new NavigationEndedEngineEvent({ navigationAction: "GOTO", readerView }),
		ofView("NAVIGATION_ENDED_ENGINE_EVENT", "navigationEnded", ',"navigationAction":"GOTO"'),
	],
	[
		new RendererScrollEngineEvent({ readerView, scrollDistance: -5, scrollTop: 10, userGenerated: true }),
		ofView(
			"RENDERER_SCROLL_ENGINE_EVENT",
			"rendererScrollEnded",
			',"scrollDistance":-5,"scrollTop":10,"userGenerated":true',
		),
	],
	[
		new ActiveGestureTypeChangedEngineEvent({ newGestureType: "PAN_ZOOM", oldGestureType: null, readerView }),
		ofView(
			"ACTIVE_GESTURE_TYPE_CHANGED_ENGINE_EVENT",
			"activeGestureTypeChanged",
			',"newGestureType":"PAN_ZOOM","oldGestureType":null',
		),
	],
	[
		new ReaderViewTransformEngineEvent({ readerView, transform: null }),
		ofView("READER_VIEW_TRANSFORM_ENGINE_EVENT", "activeTransformChanged", ',"transform":null'),
	],
	[
		new PageProgressionTimelineEngineEvent("pageProgressionTimelineRecalculated", {
			pageProgressionTimeline: {
				// The timeline writes itself: whatever its toJSON returns is nested in the record,
				// so one made-up field is enough to prove the path.
				toJSON: () => ({ totalNumberOfPages: 3 }),
			} as unknown as ViewPageProgressionTimeline,
			readerView,
		}),
		ofView(
			"PAGE_PROGRESSION_TIMELINE_ENGINE_EVENT",
			"pageProgressionTimelineRecalculated",
			',"pageProgressionTimeline":{"totalNumberOfPages":3}',
		),
	],
	[
		new PageProgressionTimelineRecalculatingEngineEvent({ progress: 0.5, readerView }),
		ofView(
			"PAGE_PROGRESSION_TIMELINE_RECALCULATING_ENGINE_EVENT",
			"pageProgressionTimelineRecalculating",
			',"progress":0.5',
		),
	],
	[
		new ReaderViewAnnotationMouseEngineEvent("annotationClick", {
			...mouse,
			annotation: {},
			annotationLayer: syncMediaPlayer,
			cancelable: false,
			isTrusted: false,
		}),
		ofView("READER_VIEW_ENGINE_EVENT", "annotationClick"),
	],
	[
		new SyncMediaEngineEvent("syncMediaSeeked", { syncMediaPlayer }),
		ofPlayer("SYNC_MEDIA_ENGINE_EVENT", "syncMediaSeeked"),
	],
	[
		new SyncMediaErrorEngineEvent({
			error: new TypeError("broken"),
			errorType: "MEDIA_LOAD_ERROR",
			paused: true,
			segmentIndex: 4,
			syncMediaPlayer,
		}),
		ofPlayer(
			"SYNC_MEDIA_ERROR_ENGINE_EVENT",
			"syncMediaError",
			',"error":"TypeError: broken","errorMessage":"broken","errorType":"MEDIA_LOAD_ERROR","paused":true,"segmentIndex":4',
		),
	],
	[
		new SyncMediaSegmentActiveEngineEvent({ segmentIndex: 4, syncMediaPlayer, targets: [target] }),
		ofPlayer(
			"SYNC_MEDIA_SEGMENT_ACTIVE_ENGINE_EVENT",
			"syncMediaSegmentActive",
			`,"segmentIndex":4,"targets":[${targetText("SYNC_MEDIA_SEGMENT_TARGET")}]`,
		),
	],
	[
		new SyncMediaSegmentDurationChangedEngineEvent({
			newDurationMs: 2,
			oldDurationMs: 1,
			segmentIndex: 4,
			syncMediaPlayer,
		}),
		ofPlayer(
			"SYNC_MEDIA_SEGMENT_DURATION_CHANGED_EVENT",
			"syncMediaSegmentDurationChanged",
			',"newDurationMs":2,"oldDurationMs":1,"segmentIndex":4',
		),
	],
	[
		new SyncMediaWaitingEngineEvent({
			syncMediaPlayer,
			waitingForMediaObjectRenderers: true,
			waitingForReaderViewSynchronization: false,
		}),
		ofPlayer(
			"SYNC_MEDIA_WAITING_ENGINE_EVENT",
			"syncMediaWaiting",
			',"waitingForMediaObjectRenderers":true,"waitingForReaderViewSynchronization":false',
		),
	],
	[
		new SyncMediaReaderViewSynchronizationStateChangedEngineEvent({
			readerView,
			state: {
				// As with the page timeline, the state decides its own text. This record differs
				// from other player records: it names the view and the player, but has neither
				// elapsed time nor position.
				toJSON: () => ({ triggeredBy: "SYNC_MEDIA_SEEK" }),
			} as unknown as SyncMediaReaderViewSynchronizationState,
			syncMediaPlayer,
		}),
		ofEngine(
			"SYNC_MEDIA_VIEW_SYNCHRONIZATION_STATE_CHANGED_ENGINE_EVENT",
			"syncMediaReaderViewSynchronizationStateChanged",
			',"syncMediaPlayerName":"player","state":{"triggeredBy":"SYNC_MEDIA_SEEK"}',
			'"main"',
		),
	],
	[
		new ContentPositionTimelineCreateProgressEngineEvent({ done: true, progress: 1, timelineName: "t" }),
		ofEngine(
			"CONTENT_POSITION_TIMELINE_CREATE_PROGRESS_ENGINE_EVENT",
			"contentPositionTimelineCreateProgress",
			',"timelineName":"t","done":true,"progress":1',
		),
	],
	[
		new SyncMediaTimelineCreateProgressEngineEvent({ done: false, progress: 0, timelineName: "t" }),
		ofEngine(
			"SYNC_MEDIA_TIMELINE_CREATE_PROGRESS_ENGINE_EVENT",
			"syncMediaTimelineCreateProgress",
			',"done":false,"progress":0,"timelineName":"t"',
		),
	],
];

// The annotation entry is worth knowing before changing mouse events: it gets the full mouse data,
// yet its record holds just the plain view fields, without coordinates, annotation or layer.
it("every kind of event writes the record that hosts read", () => {
	// A failing entry ends the loop, so entries after it go unchecked until it passes.
	for (const [event, text] of records) {
		// Comparing strings and not parsed objects is what makes the order of keys count, since an
		// equality check on objects would ignore it. JSON.stringify reaches the event through its
		// toJSON method.
		expect(JSON.stringify(event)).toBe(text);
	}
});

// Internal events must fail loudly when written, so that one which slips out to a host is noticed
// at once.
it("events inside a view have no record", () => {
	// An empty object will do as the page, because writing the event has to throw whatever page it
	// carries.
	const event = new RenderablePageInternalEvent("renderablePageLoaded", {} as IRenderableDocumentPage);
	expect(() => event.toJSON()).toThrow("toJSON() not allowed on internal events.");
});

// The resource is checked when the event is created or read, and a refused one disappears from the
// event while the event itself remains usable.
it("a script can't pass as a media resource", () => {
	// Browsers skip leading spaces and control characters, drop tabs inside an address and ignore
	// the case of the scheme, so the first two would run as scripts. The third merely contains the
	// word: its scheme is data, and it must be kept.
	const urls = [" \u0001JavaScript:alert(1)", "java\tscript:alert(1)", "data:image/png,javascript:"];
	const events = urls.map(
		(url) => new MouseEngineEvent("click", { ...mouse, mediaResource: createMediaResource(url) }),
	);
	// A dropped resource may be null or undefined; the fallback makes both null. The expected list
	// is [null, null, urls[2]], so the last address has to come through unaltered.
	expect(events.map((event) => event.mediaResource?.getResourceUrl() ?? null)).toEqual([null, null, urls[2]]);
});

// Covers the flags that stay false throughout the table above.
it("only a cancelable event can be prevented, and the record tells the flags apart", () => {
	const event = new MouseEngineEvent("click", mouse);
	event.preventDefault();
	event.stopImmediatePropagation();
	// Stopping immediate propagation leaves propagationStopped false. The two are separate flags
	// in the record, and a host that wants to know of either has to look at both.
	expect(event.toJSON()).toMatchObject({
		defaultPrevented: true,
		immediatePropagationStopped: true,
		propagationStopped: false,
	});
	// Same data but for cancelable. Preventing such an event is silently ignored, without an
	// error, as with DOM events.
	const uncancelable = new MouseEngineEvent("click", { ...mouse, cancelable: false });
	uncancelable.preventDefault();
	expect(uncancelable.defaultPrevented).toBe(false);
});
