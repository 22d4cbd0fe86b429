/** However long an app was stopped, it takes one of them. */
const pieces = 4;

/**
 * Runs the action when an answer has been missing for so long; the function that it gives ends the wait. Phones stop apps in the
 * background, and when they go on, timers whose time is over run before an answer that has come can be read.
 */
export function waitPatiently(milliseconds: number, giveUp: () => void): () => void {
	let timer: ReturnType<typeof setTimeout>;
	const wait = (rest: number, piecesLeft: number) => {
		const piece = Math.ceil(rest / piecesLeft);
		timer = setTimeout(() => (piecesLeft > 1 ? wait(rest - piece, piecesLeft - 1) : giveUp()), piece);
	};
	wait(milliseconds, pieces);
	return () => clearTimeout(timer);
}
