/*
 * Checks zooming in a real browser layout, from the transform manager of an opened view down to
 * where a point of the content lands on the screen. openWithBars opens a view whose fake runtime
 * leaves bars around the pages, and returns mark, which pins a dot to the content and later
 * measures its distance from the centre of the view. The position tests mark a point first, zoom,
 * then measure. The opened view is kept in a shared variable so that it is closed after each test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { LengthUnit } from "../../../../src/core/util/LengthUtils.ts";
import type { IRendererRuntimeHost } from "../../../../src/engine/view/rendererTypes.ts";
import { FakeRendererRuntime } from "../../../support/FakeRenderer.ts";
import { type OpenView, openView } from "../openView.ts";

let opened: OpenView | null = null;
afterEach(() => {
	vi.restoreAllMocks();
	opened?.close();
	opened = null;
});

const cannotTransform = "ReaderView cannot be transformed at this moment.";

/** The pages stand in the middle of the view, with bars around them. */
async function openWithBars() {
	const view = openView({
		options: { transformManagerOptions: { removeTransformAnimationDurationMs: 60 } },
	});
	opened = view;
	view.renderer.createRuntime = (host: IRendererRuntimeHost) => {
		const runtime = new FakeRendererRuntime(host, {});
		runtime.element.style.inset = "50px 60px";
		// The rectangle has to agree with the inset: in a view of 400 by 600, 400 - 2 * 60 = 280
		// and 600 - 2 * 50 = 500.
		runtime.getDisplayRect = () => new DOMRect(60, 50, 280, 500);
		view.renderer.runtimes.push(runtime);
		return runtime;
	};
	// The view has made one runtime before the factory above is in place, so a refresh is needed,
	// and the runtime with bars is the second, at index 1.
	view.view.refresh(true);
	await vi.waitFor(() => expect(view.renderer.runtimes).toHaveLength(2));
	await view.view.goToStart();
	const rendererElement = view.renderer.runtimes[1]?.element as HTMLElement;
	/** Marks a point of the content, and tells how far it is from the centre of the view. */
	const mark = (clientX: number, clientY: number) => {
		const box = rendererElement.getBoundingClientRect();
		// The bounding box is measured after the transform and offsetWidth before it, so their
		// ratio is the current scale; at scale 2, a point 100 client pixels from the edge gets
		// left: 50px.
		const scale = box.width / rendererElement.offsetWidth;
		const dot = document.createElement("i");
		dot.style.cssText = `position: absolute; left: ${(clientX - box.x) / scale}px; top: ${(clientY - box.y) / scale}px`;
		rendererElement.append(dot);
		return () => {
			const { x, y } = dot.getBoundingClientRect();
			const view = opened?.element.getBoundingClientRect() as DOMRect;
			return Math.hypot(x - view.x - view.width / 2, y - view.y - view.height / 2);
		};
	};
	const { x, y } = view.element.getBoundingClientRect();
	return { ...view, manager: view.view.getTransformManager(), mark, left: x, top: y };
}

describe("zooming", () => {
	it("brings what was at a position to the centre, also when zoomed already", async () => {
		const { manager, mark, left, top } = await openWithBars();
		for (const [x, y, scale] of [
			[150, 200, 2],
			[230, 260, 3],
			[200, 300, 1.5],
		] as const) {
			const distance = mark(left + x, top + y);
			await manager.zoomToClientPosition(left + x, top + y, scale);
			expect(distance()).toBeLessThan(0.5);
			expect(manager.getActiveTransform()?.scale).toBe(scale);
		}
	});

	it("fits a rectangle into the view, in client or page coordinates", async () => {
		const { manager, mark, left, top } = await openWithBars();
		const distance = mark(left + 160, top + 150);
		await manager.zoomToClientRect({ x: left + 110, y: top + 100, width: 100, height: 100 });
		expect([distance() < 0.5, manager.getActiveTransform()?.scale]).toEqual([true, 4]);
		// Fitting 4000 pixels would need a scale of 0.1, but the result does not go below 1; no
		// transform at all counts as 1 too.
		await manager.zoomToClientRect({ left, top, right: left + 4000, bottom: top + 4000 });
		expect(manager.getActiveTransform()?.scale ?? 1).toBeCloseTo(1, 10);
		await manager.removeActiveTransform({ durationMs: 0 });
		// Half the width of the page area is 140 pixels.
		const middle = mark(left + 200, top + 300);
		// The page area is 280 by 500, so the rectangle is 140 by 250 around its middle, and the
		// smaller ratio wins: 600 / 250 = 2.4 against 400 / 140 = 2.86.
		await manager.zoomToPublicationViewportRect({ x: 25, y: 25, width: 50, height: 50 }, LengthUnit.PERCENT);
		expect(middle()).toBeLessThan(0.5);
		expect(manager.getActiveTransform()?.scale).toBeCloseTo(Math.min(400 / 140, 600 / 250), 5);
	});

	it("is taken back step by step, and a change in between cancels that", async () => {
		const { manager, view } = await openWithBars();
		const scales: number[] = [];
		manager.applyTransform({ scale: 2, x: 0, y: 0 });
		await new Promise((resolve) => setTimeout(resolve));
		view.addEngineEventListener("activeTransformChanged", (event) =>
			scales.push(event.transform?.scale ?? 0),
		);
		const removal = manager.removeActiveTransform({ durationMs: 1000 });
		await vi.waitFor(() => expect(scales.length).toBeGreaterThan(2));
		manager.applyTransform({ scale: 2, x: 0, y: 0 });
		await expect(removal).rejects.toThrow("ABORTED");
		await manager.removeActiveTransform();
		// A removed transform is pushed as 0. Each try takes the newest value off the list, so the
		// check passes once that 0 is last.
		await vi.waitFor(() => expect(scales.pop()).toBe(0));
		expect(scales.some((scale) => scale > 1 && scale < 2)).toBe(true);
		expect(manager.getActiveTransform()).toBeNull();
	});

	it("ends at once when the app goes to the background", async () => {
		const { manager } = await openWithBars();
		// With a duration of about 17 minutes the zoom can only finish in time if the hidden page
		// cuts it short.
		const zoom = manager.zoomToClientPosition(200, 300, 2, { durationMs: 1e6 });
		await vi.waitFor(() => expect(manager.getActiveTransform()?.animating).toBe(true));
		vi.spyOn(document, "hidden", "get").mockReturnValue(true);
		document.dispatchEvent(new Event("visibilitychange"));
		await zoom;
		expect(manager.getActiveTransform()).toMatchObject({ animating: false, scale: 2 });
	});

	it("is refused while the view navigates, whose start takes the zoom away", async () => {
		const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
		const { manager, view, shown } = await openWithBars();
		manager.applyTransform({ scale: 2, x: 0, y: 0 });
		const navigation = view.next();
		// The navigation is not awaited yet, so these four calls fall into it; two throw at once
		// and two reject.
		expect(() => manager.applyTransform({ scale: 2, x: 0, y: 0 })).toThrow(cannotTransform);
		expect(() => manager.zoomToEventPosition({ clientX: 0, clientY: 0 }, 2)).toThrow(cannotTransform);
		await expect(manager.zoomToClientPosition(0, 0, 2)).rejects.toThrow(cannotTransform);
		await expect(manager.removeActiveTransform()).rejects.toThrow(cannotTransform);
		await navigation;
		expect([manager.getActiveTransform(), shown(), log.mock.calls]).toEqual([null, ["0:1"], []]);
	});
});
