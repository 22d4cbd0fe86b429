/*
 * Measures what pointer events cost in two places: in a listener that turns them into JSON, and on
 * the way from a DOM event in a chapter's frame to the recorded events. Both use deeply nested
 * elements, because an event's target is described by data taken from the DOM. The first reports a
 * median of batches under a slowed processor, the second the fastest of several runs at whatever
 * speed is set.
 */
import { EngineEventTargetNodeUtils } from "../src/core/dom/EngineEventTargetNodeUtils.ts";
import { PointerEngineEvent, type PointerEngineEventRecord } from "../src/engine/events/inputEvents.ts";
import type { ReaderView } from "../src/engine/view/ReaderView.ts";
import { openView } from "../test/engine/view/openView.ts";
import { createShownDocument } from "../test/epub/documents/view/showDocument.ts";
import { type Benchmark, fastest, median, results } from "./measure.ts";
import "./pageTools.ts";

/**
 * The paragraph is the innermost element. With nine divs, the body and the root element around it,
 * it lies 12 deep.
 */
const nest = (depth: number) =>
	`${`<div class="part inner" id="x" lang="en">`.repeat(depth)}<p>Text</p>${"</div>".repeat(depth)}`;

/**
 * Reads the node data from the target anew at each call, so that this work is part of the measured
 * time.
 */
function createMove(readerView: ReaderView, target: Element | null, x: number): PointerEngineEvent {
	const record: PointerEngineEventRecord = {
		...{ buttons: 1, cancelable: true, clientX: x, clientY: x, ctrlKey: false, isTrusted: true },
		...{ mediaResource: null, metaKey: false, pageX: x, pageY: x, readerDocumentEventState: "NOT_PROCESSED" },
		...{ readerView, screenX: x, screenY: x, userGenerated: true },
		...{ isPrimary: true, pointerId: 1, pointerType: "touch" },
		target: {
			contentLocation: null,
			frameworkComponent: "READER_DOCUMENT",
			mediaType: "text/html",
			nodeData: EngineEventTargetNodeUtils.createEventTargetXmlElementNodeData(target),
		},
	};
	return new PointerEngineEvent("pointermove", record);
}

export const benchmarks: Benchmark[] = [
	{
		name: "Pointer events as text, 12 elements deep, slowed 6 times",
		async run() {
			const { engine, view } = openView();
			view.addEngineEventListener("pointermove", (event) => results.push(JSON.stringify(event).length));
			document.body.insertAdjacentHTML("beforeend", nest(9));
			const target = document.querySelector("p:last-of-type");
			// Slowed only now, after the view and the elements are set up.
			await window.slowDown(6);
			const times: number[] = [];
			for (let batch = 0; batch < 100; batch++) {
				const start = performance.now();
				for (let i = 0; i < 100; i++) {
					engine.getEventBus().emit(createMove(view, target, i));
				}
				// The mean of 100 events, so a batch of 60 ms counts as 0.6 ms. The median then
				// ignores a few batches that something else held up.
				times.push((performance.now() - start) / 100);
			}
			return [{ value: median(times), unit: "ms", limit: 1 }];
		},
	},
	{
		name: "Pointer moves in a chapter, 30 elements deep",
		async run() {
			const shown = createShownDocument({ body: nest(28) });
			const frame = await shown.show();
			const paragraph = frame.querySelector("p");
			// The class of the frame's own window, so that the event belongs to the same realm as
			// the paragraph that receives it.
			const FrameEvent = (frame.defaultView as Window & typeof globalThis).PointerEvent;
			const send = (type: string, clientX: number) =>
				paragraph?.dispatchEvent(
					new FrameEvent(type, {
						bubbles: true,
						clientX,
						isPrimary: true,
						pointerId: 1,
						pointerType: "touch",
					}),
				);
			send("pointerdown", 0);
			// Drops what the press recorded, so that the count below is of moves alone.
			shown.events.length = 0;
			const time = await fastest(() => {
				for (let x = 0; x < 1000; x++) {
					send("pointermove", x);
				}
			});
			// Five runs of 1000 moves each. Without this check, moves that got lost would pass for
			// fast ones.
			if (shown.events.length !== 5000) {
				throw new Error(`${shown.events.length} of 5000 moves arrived`);
			}
			// Milliseconds for 1000 moves are microseconds for one, so no conversion is needed.
			return [{ value: time, unit: "µs" }];
		},
	},
];
