/*
 * Acts as the host towards an annotation channel in a real browser: notifications go in by layer
 * id and host annotation id, and the marks in the page and the recorded messages are read back.
 * The recording bridge is installed before the view and the channel are made, so that their
 * messages land in it. The steps share one layer and build on each other, so their order matters:
 * each count includes what the earlier steps left behind.
 */
import { expect, it } from "vitest";
import { AnnotationLayerChannel } from "../../src/bridge/AnnotationLayerChannel.ts";
import { useViews } from "../engine/view/useViews.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

const { logged, open } = useViews();

/**
 * Page 0 gets the selector "page=0,1" and the host id 10, page 2 gets "page=2,3" and 12, so an id
 * can't be mistaken for a page number.
 */
const createDefinitions = (...pages: number[]) =>
	pages.map((page) => ({
		locator: { sourceUrl: "https://book.test/0.xhtml", selectors: [`page=${page},${page + 1}`] },
		viewAnnotationId: page + 10,
	}));

it("makes, styles and destroys the host's annotations, and tells of them by its ids", async () => {
	const bridge = RecordingBridge.install();
	const opened = open({
		documents: [{ measure: () => ({ collapsed: false, rects: [new DOMRect(0, 0, 50, 10)] }), pages: 3 }],
	});
	const { element, view } = opened;
	await view.goToStart();
	const channel = new AnnotationLayerChannel(view);
	const notify = (action: string, fields: object = {}, layerId = 4) =>
		channel.handleIncomingNotification({ type: `IAnnotationLayer${action}Notification`, layerId, ...fields });
	const findMarks = () => Array.from(element.querySelectorAll<HTMLElement>("[data-id] > *"));
	// Empties the record, so each call gives only what was sent since the last one. A field that
	// is missing joins as an empty text, which is why the expected click messages end in a space.
	const takeSent = () =>
		bridge.sent.splice(0).map(({ data }) => {
			const { type, layerId, viewAnnotationId, inView } = data as Record<string, unknown>;
			return [type, layerId, viewAnnotationId, inView].join(" ");
		});
	const inView = "IAnnotationLayerViewAnnotationInViewNotification";

	// Layer 4 doesn't exist yet: the notification is dropped without an error, while asking for
	// the layer directly throws.
	notify("CreateViewAnnotations", { viewAnnotationDefs: createDefinitions(0) });
	expect(() => channel.getAnnotationLayer(4)).toThrow("No ViewAnnotationLayer with id 4");
	channel.createAnnotationLayer(4);
	const layer = channel.getAnnotationLayer(4);
	expect(layer.getName()).toBe("layer-id-4");
	notify("SetDefaultViewAnnotationOptions", { defaultViewAnnotationOptions: { rangeClassName: "mark" } });
	// Three annotations are made, but only page 0 is on show, so there is one mark and one
	// message, for id 10.
	notify("CreateViewAnnotations", { viewAnnotationDefs: createDefinitions(2, 0, 1) });
	await expect.poll(() => findMarks().length).toBe(1);
	expect(takeSent()).toEqual([`${inView} 4 10 true`]);

	// One that the engine makes by itself is none of the host's.
	layer.createAnnotation(createDefinitions(0)[0]?.locator ?? {});
	await expect.poll(() => findMarks().length).toBe(2);
	notify("SetViewAnnotationOptions", {
		viewAnnotationId: 10,
		viewAnnotationOptions: { rangeClassName: "mine" },
	});
	// The options reach only the annotation they name; the engine's own mark on the same page
	// keeps the layer's default class.
	expect(findMarks().map(({ className }) => className)).toEqual(["mine", "mark"]);
	for (const mark of findMarks()) {
		mark.click();
		mark.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
	}
	// Two marks were clicked, but only the one with a host id is reported.
	expect(takeSent()).toEqual([
		"IAnnotationLayerViewAnnotationClickEventNotification 4 10 ",
		"IAnnotationLayerViewAnnotationContextMenuEventNotification 4 10 ",
	]);

	notify("DestroyViewAnnotation", { viewAnnotationId: 10 });
	// Destroying twice does no harm: one message goes out, and of three host annotations and one
	// of the engine's, three are left.
	notify("DestroyViewAnnotation", { viewAnnotationId: 10 });
	await expect.poll(takeSent).toEqual([`${inView} 4 10 false`]);
	expect(layer.getAnnotations()).toHaveLength(3);
	notify("SetVisible", { visible: false });
	expect(layer.isVisible()).toBe(false);
	notify("DestroyAllViewAnnotations");
	expect(layer.getAnnotations()).toEqual([]);

	channel.destroyAnnotationLayer(4);
	// A notification for a layer that is gone is dropped, and the last expectation shows that
	// nothing was logged for it either.
	notify("SetLayerOptions", { layerOptions: { zIndex: 3 } });
	expect([layer.isDestroyed(), view.getAnnotationLayers()]).toEqual([true, []]);
	expect(logged).toEqual([]);
});
