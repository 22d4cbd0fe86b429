/*
 * Times what one pointer move costs in a scripted document whose target lies 30 elements deep, by
 * letting a script in the frame send 1000 of them and tell how long that took.
 */
import { ScriptedFrame } from "../test/epub/documents/runtime/scriptedFrame.ts";
import type { Benchmark } from "./measure.ts";

const moves = 1000;
const depth = 30;

/** A script moves a finger in its own document, with the reader's script in between. */
async function movePointer(): Promise<number> {
	// The number of moves is written into the script's text here, since the script can't see this
	// module.
	const frame = await ScriptedFrame.open({
		body: `${`<div class="a" id="b" style="color: red">`.repeat(depth)}<p id="p">x</p>${"</div>".repeat(depth)}`,
		scripts: [
			`const point = (type, clientX) =>
				send($("p"), type, { pointerId: 1, pointerType: "touch", clientX }, PointerEvent);
			point("pointerdown", 0);
			const start = performance.now();
			for (let i = 0; i < ${moves}; i++) point("pointermove", i);
			tell(performance.now() - start);`,
		],
	});
	// The script tells its time once, after the last move.
	while (frame.told.length === 0) {
		await new Promise((resolve) => setTimeout(resolve, 10));
	}
	const [[time]] = frame.told as [[number]];
	frame.close();
	return time;
}

export const benchmarks: Benchmark[] = [
	{
		name: "Scripted documents: one pointer move",
		run: async () => {
			const times = [await movePointer(), await movePointer(), await movePointer()];
			// The fastest of three runs, turned from milliseconds into microseconds for one move:
			// 40 ms for 1000 moves are 40 µs.
			return [{ of: `${depth} levels deep`, value: (1000 * Math.min(...times)) / moves, unit: "µs" }];
		},
	},
];
