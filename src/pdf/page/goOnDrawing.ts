import { runInFrame } from "./runInFrame.ts";

/**
 * Lets the library go on with a picture. It asks the window for an animation frame, and hidden pages don't get any, but
 * apps may wait for the picture before they show the page. `onWorked` is told how many milliseconds it drew.
 */
export function goOnDrawing(proceed: () => void, onWorked: (ms: number) => void): void {
	const { requestAnimationFrame } = window;
	let step: FrameRequestCallback = () => {};
	window.requestAnimationFrame = (callback) => {
		step = callback;
		// No number, so that the library takes nothing back: the steps of a cancelled drawing do nothing.
		return 0;
	};
	try {
		proceed();
	} finally {
		window.requestAnimationFrame = requestAnimationFrame;
	}
	runInFrame(() => {
		const start = performance.now();
		step(start);
		onWorked(performance.now() - start);
	});
}
