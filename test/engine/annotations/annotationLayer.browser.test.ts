/*
 * Tests annotation layers on an open view: where marks are drawn, how they are styled, what events
 * they raise, and when they go away. Fake documents answer the measuring of a locator with fixed
 * rectangles, and the layer turns these into elements that the tests read back from the page. Most
 * tests start from openMarkedPage, which waits until one annotation is drawn, and use listen to
 * note the layer's events in order. Drawing happens some time after the call that causes it, so
 * results are polled for.
 */
import { expect, it, vi } from "vitest";
import type { IReaderViewAnnotationLayer } from "../../../src/engine/contracts/annotations.ts";
import type { ReaderViewAnnotationEngineEvent } from "../../../src/engine/events/annotationEvents.ts";
import type { PartialReaderViewOptions } from "../../../src/engine/view/readerViewOptions.ts";
import type { OverlayRects } from "../../../src/engine/view/renderableTypes.ts";
import { FakeReaderPublication } from "../../support/FakeReaderPublication.ts";
import type { OpenView } from "../view/openView.ts";
import { useViews } from "../view/useViews.ts";

const { logged, open } = useViews();

type Sides = [x: number, y: number, width: number, height: number];
const createRects = (...rects: Sides[]) => rects.map((sides) => new DOMRect(...sides));
const line: OverlayRects = { collapsed: false, rects: createRects([10, 20, 100, 15]) };

/** Of pages in the first document. */
const createLocator = (start: number, end: number) => `https://book.test/0.xhtml#page=${start},${end}`;

/**
 * Searches anew on each call, because marks are replaced when pages are laid out again.
 */
const findDrawn = ({ element }: OpenView) =>
	Array.from(element.querySelectorAll<HTMLElement>(".lumestra-reader-view-annotation"));

const findLayerElement = ({ element }: OpenView) =>
	element.querySelector(".lumestra-reader-view-annotation-layer") as HTMLElement;

/** An open page with its annotation drawn. */
async function openMarkedPage(answer: OverlayRects = line, options: PartialReaderViewOptions = {}) {
	const opened = open({ documents: [{ measure: () => answer }], options });
	const layer = opened.view.createAnnotationLayer("marks");
	const annotation = layer.createAnnotation(createLocator(0, 1), "mark");
	await opened.view.goToStart();
	// The annotation has to be measured first, so its container does not exist yet when goToStart
	// is done.
	await expect.poll(() => findDrawn(opened).length).toBe(1);
	const [container] = findDrawn(opened) as [HTMLElement];
	return { ...opened, annotation, container, layer, mark: container.firstElementChild as HTMLElement };
}

/** Notes the events with the custom data of their annotations. */
function listen(layer: IReaderViewAnnotationLayer) {
	const heard: string[] = [];
	// The custom data is the second argument of createAnnotation, so an annotation made with
	// "mark" is noted as "annotationClick mark".
	const note = ({ annotation, type }: ReaderViewAnnotationEngineEvent) =>
		heard.push(`${type} ${(annotation as ReturnType<typeof layer.createAnnotation>).getCustomData()}`);
	layer.addEngineEventListener("annotationClick", note);
	layer.addEngineEventListener("annotationContextMenu", note);
	layer.addEngineEventListener("annotationPointerEnter", note);
	layer.addEngineEventListener("annotationPointerLeave", note);
	layer.addEngineEventListener("annotationIntersectingVisibleRange", note);
	layer.addEngineEventListener("annotationOutsideVisibleRange", note);
	return heard;
}

it("draws annotations on the pages that they touch, also when the book comes later, or comes back", async () => {
	const parts = { measure: () => line, pages: 4 };
	const opened = open({ documents: [parts, 1] });
	const { engine, publication, view } = opened;
	// Takes the book away before the annotation is made, so its locator cannot be resolved yet and
	// getLocator gives null.
	view.setReaderDocuments([]);
	const layer = view.createAnnotationLayer("marks");
	const heard = listen(layer);
	const annotation = layer.createAnnotation(createLocator(1, 3), "mark");
	expect(annotation.getLocator()).toBeNull();

	const readOn = async () => {
		await view.goToStart();
		// The end of a range is exclusive: page=1,3 touches pages 1 and 2, which gives the counts
		// 0, 1, 1, 0. The last next() leaves the first document.
		for (const [page, count] of [0, 1, 1, 0].entries()) {
			await expect.poll(() => [...opened.shown(), findDrawn(opened).length]).toEqual([`0:${page}`, count]);
			await view.next();
		}
	};
	view.setReaderDocuments(publication.documents);
	await readOn();
	// Turning from page 1 to page 2 stays inside the range, so there is one event for entering it
	// and one for leaving it.
	expect(heard).toEqual(["annotationIntersectingVisibleRange mark", "annotationOutsideVisibleRange mark"]);
	expect(annotation.getLocator()?.toString()).toBe(createLocator(1, 3));

	// New document objects with the same content: the annotation has to find its place again in
	// these, not in the old ones.
	view.setReaderDocuments(new FakeReaderPublication([parts, 1], { engine }).documents);
	await readOn();
	expect(logged).toEqual([]);
});

// The container is the union of the rectangles and its children are placed relative to it. Here
// the lefts start at 10 and the rights end at 160, so the width is 150; the tops start at 20 and
// the bottoms end at 75, so the height is 55. The first line at 60,20 becomes 50,0 inside it. For
// a point the child gets no width or height, hence the trailing spaces.
it.each<[string, OverlayRects, string[]]>([
	[
		"one element for each line of a range, in a box around all",
		{ collapsed: false, rects: createRects([60, 20, 100, 15], [10, 40, 150, 15], [10, 60, 30, 15]) },
		["10px 20px 150px 55px", "50px 0px 100px 15px", "0px 20px 150px 15px", "0px 40px 30px 15px"],
	],
	[
		"one element without a size for a point",
		{ collapsed: true, rects: createRects([30, 40, 0, 15]) },
		["30px 40px 0px 15px", "0px 0px  "],
	],
])("makes %s", async (_, answer, places) => {
	const { container } = await openMarkedPage(answer);
	const elements = [container, ...Array.from(container.children)] as HTMLElement[];
	expect(elements.map(({ style }) => [style.left, style.top, style.width, style.height].join(" "))).toEqual(
		places,
	);
});

it("lays the options' classes and styles over what keeps an annotation in its place", async () => {
	const { annotation, container, layer, mark } = await openMarkedPage();
	const own = layer.createAnnotation(createLocator(0, 1));
	// Set before the layer's defaults change, so the class "own" has to survive that change.
	own.setOptions({ rangeClassName: "own" });

	layer.setDefaultAnnotationOptions({
		containerClassName: "box",
		rangeClassName: "mark thick",
		rangeStyle: { color: "red", height: "3px" },
	});
	expect([container.className, mark.className]).toEqual([
		"lumestra-reader-view-annotation box",
		"mark thick",
	]);
	// The option's 3px wins over the measured line height of 15px.
	expect([mark.style.color, mark.style.height]).toEqual(["red", "3px"]);
	expect(own.getOptions()).toMatchObject({ rangeClassName: "own", rangeStyle: {} });

	// The new rangeStyle replaces the earlier one as a whole: the red is gone and the height is
	// the measured 15px again. The class is not mentioned, so it stays as the layer has it.
	annotation.setOptions({ rangeStyle: { opacity: ".5" } });
	expect([mark.style.color, mark.style.height, mark.style.opacity]).toEqual(["", "15px", "0.5"]);
	expect([annotation.hasCustomizedStyleOptions(), mark.className]).toEqual([true, "mark thick"]);
	// Null takes the annotation's own options away, and it follows the layer's defaults again.
	annotation.setOptions(null);
	expect([annotation.hasCustomizedStyleOptions(), mark.style.opacity]).toEqual([false, ""]);
});

it("gives its element on every page the layer's options", async () => {
	const opened = await openMarkedPage();
	const { layer } = opened;
	const element = findLayerElement(opened);
	const read = () => [element.style.zIndex, element.style.mixBlendMode, element.style.display];
	const prefix = "lumestra-reader-view-annotation-layer";
	layer.setLayerOptions({
		annotationInputEngineEventsEnabled: true,
		layerClassName: "night",
		layerStyle: { "mix-blend-mode": "multiply" },
		zIndex: 2.7,
	});
	// The z-index is cut to a whole number, 2.7 to 2, and below, -3 is raised to 0.
	expect(read()).toEqual(["2", "multiply", ""]);
	// On an iPhone there is one more.
	expect(element.className).toContain(`${prefix} night ${prefix}--input-engine-events-enabled`);
	layer.setVisible(false);
	// Changing options while the layer is hidden must not show it again. The empty layerStyle also
	// has to remove the blend mode set before.
	layer.setLayerOptions({ layerStyle: {}, zIndex: -3 });
	expect(read()).toEqual(["0", "", "none"]);
	layer.setVisible(true);
	expect(read()).toEqual(["0", "", ""]);
});

it("tells of clicks, menus and a pointer that comes and goes", async () => {
	// Two boxes that touch, one above the other, so that the pointer can go from one part of the
	// annotation to the next.
	const opened = await openMarkedPage({ collapsed: false, rects: createRects([0, 0, 9, 9], [0, 9, 9, 9]) });
	const { container, layer, mark } = opened;
	const second = mark.nextElementSibling as HTMLElement;
	// Asks the browser what lies 2 pixels inside the mark's corner. Unless input events are
	// enabled, the mark lets the pointer through to the page below.
	const isHit = () =>
		document.elementFromPoint(mark.getBoundingClientRect().x + 2, mark.getBoundingClientRect().y + 2) ===
		mark;
	expect(isHit()).toBe(false);
	layer.setLayerOptions({ annotationInputEngineEventsEnabled: true });
	expect(isHit()).toBe(true);

	// Only from here on, because the polling in openMarkedPage needs real time to pass.
	vi.useFakeTimers();
	const heard = listen(layer);
	const send = (element: Element, type: string, options: PointerEventInit = {}) =>
		element.dispatchEvent(new PointerEvent(type, options));
	send(mark, "click", { bubbles: true });
	// dispatchEvent returns false when a listener has prevented the default, so false means that
	// the browser's own menu is kept away. The same holds for the layer element itself, though no
	// annotation is reported for it.
	const isMenuAllowed = send(mark, "contextmenu", { bubbles: true, cancelable: true });
	expect([isMenuAllowed, send(findLayerElement(opened), "contextmenu", { cancelable: true })]).toEqual([
		false,
		false,
	]);
	send(container, "pointerenter");
	send(mark, "pointerenter");
	// Leaving one box and entering the next belongs to one visit. The leave is held back for a
	// moment, and entering the second box calls it off, so the 100 ms that follow bring no event.
	send(mark, "pointerleave");
	send(second, "pointerenter");
	vi.advanceTimersByTime(100);
	send(second, "pointerleave");
	send(container, "pointerleave");
	expect(heard).toEqual([
		"annotationClick mark",
		"annotationContextMenu mark",
		"annotationPointerEnter mark",
	]);
	// With no box entered again, the delayed leave is now reported, once for the whole annotation.
	vi.advanceTimersByTime(100);
	expect(heard.slice(3)).toEqual(["annotationPointerLeave mark"]);
});

it("takes no finger for a long press while another one zooms the page", async () => {
	const { layer, mark, view } = await openMarkedPage();
	const heard = listen(layer);
	const send = (type: string, pointerId: number, screenX = 0) =>
		mark.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId, pointerType: "touch", screenX }));
	send("pointerdown", 1);
	send("pointerdown", 2, 100);
	// The fingers are now 150 apart instead of 100, which the view takes for a zoom. While that
	// lasts, a contextmenu event from the first finger is not passed on.
	send("pointermove", 2, 150);
	expect(view.getActiveGestureType()).toBe("PAN_ZOOM");
	send("contextmenu", 1);
	expect(heard).toEqual([]);
	send("pointerup", 1);
	send("pointerup", 2, 150);
	// The same event counts again once both fingers are up.
	send("contextmenu", 1);
	expect(heard).toEqual(["annotationContextMenu mark"]);
});

it("keeps what the reader sees until pages that are laid out anew are ready", async () => {
	// The long timeout keeps the view from giving up on the new page while the test holds it back.
	const opened = await openMarkedPage(line, { rendererTransitionTimeoutMs: 60_000 });
	const { container, layer, mark, renderer, view } = opened;
	const heard = listen(layer);
	mark.dispatchEvent(new PointerEvent("pointerenter"));
	let showNewPage = () => {};
	// The promise runs its function at once, so showNewPage is the real resolver before the
	// renderer can wait for it.
	const isWanted = new Promise<void>((resolve) => (showNewPage = resolve));
	renderer.options.beforeShowing = () => isWanted;
	view.refresh(true);
	// The second runtime exists but is not shown yet, so the old container must still be the one
	// in the page.
	await expect.poll(() => renderer.runtimes.length).toBe(2);
	expect(findDrawn(opened)).toEqual([container]);
	// The old pages can still be turned, and each is hidden or shown then.
	renderer.runtimes[0]?.page?.setVisible(false);
	expect(findDrawn(opened)).toEqual([container]);
	showNewPage();
	// The single false means that exactly one annotation is drawn and that it is not the old
	// container.
	await expect.poll(() => findDrawn(opened).map((drawn) => drawn === container)).toEqual([false]);
	// No event told that the pointer has left the old mark.
	findDrawn(opened)[0]?.firstElementChild?.dispatchEvent(new PointerEvent("pointerenter"));
	expect(heard).toEqual(["annotationPointerEnter mark", "annotationPointerEnter mark"]);
});

it("draws nothing for annotations that are gone when their places are known", async () => {
	let answer: (rects: OverlayRects) => void = () => {};
	const opened = open({
		documents: [
			{
				measure: () =>
					new Promise((resolve) => {
						// Keeps the measuring open until the test answers it, so that the
						// annotation can be destroyed in between.
						answer = resolve;
					}),
			},
		],
	});
	const layer = opened.view.createAnnotationLayer("marks");
	const heard = listen(layer);
	await opened.view.goToStart();
	const annotation = layer.createAnnotation(createLocator(0, 1), "gone");
	// The event does not wait for the rectangles, so it shows that the annotation was placed while
	// its drawing is still pending.
	await expect.poll(() => heard).toEqual(["annotationIntersectingVisibleRange gone"]);
	layer.destroyAnnotation(annotation);
	// Destroying it a second time is allowed and changes nothing.
	layer.destroyAnnotation(annotation);
	// The late answer must be dropped, or a mark would appear that no annotation owns.
	answer(line);
	await expect.poll(() => heard).toHaveLength(2);
	expect([findDrawn(opened), layer.getAnnotations(), annotation.isDestroyed()]).toEqual([[], [], true]);
});

it("can be ended after its view, and leaves what belongs to others alone", async () => {
	const { annotation, element, layer, view } = await openMarkedPage();
	const other = open().view.createAnnotationLayer("other");
	// A layer destroys only its own annotations and a view only its own layers. Both refusals
	// carry the same error code.
	expect(() => other.destroyAnnotation(annotation)).toThrow("INVALID_ANNOTATION_LAYER");
	expect(() => view.destroyAnnotationLayer(other)).toThrow("INVALID_ANNOTATION_LAYER");
	expect([view.getAnnotationLayers(), view.getAnnotationLayerByName("other")]).toEqual([[layer], null]);
	view.destroy();
	// Destroying the view clears its elements but does not end its layers or annotations. The host
	// can still list them and has to destroy the layer itself, which then ends its annotations
	// too.
	expect([view.getAnnotationLayers(), layer.getAnnotations()]).toEqual([[layer], [annotation]]);
	expect(element.querySelector("[data-typename]")).toBeNull();
	view.destroyAnnotationLayer(layer);
	expect([layer.isDestroyed(), annotation.isDestroyed(), view.getAnnotationLayers()]).toEqual([
		true,
		true,
		[],
	]);
});
