import { BackgroundWork } from "../../engine/support/BackgroundWork.ts";

const work = new BackgroundWork();

/** Soon, if the page is hidden or gets hidden: it then has no frames. */
export function runInFrame(step: () => void): void {
	if (document.hidden) {
		void Promise.resolve(work.rest()).then(step);
		return;
	}
	const run = () => {
		cancelAnimationFrame(frame);
		document.removeEventListener("visibilitychange", run);
		step();
	};
	const frame = requestAnimationFrame(run);
	document.addEventListener("visibilitychange", run);
}
