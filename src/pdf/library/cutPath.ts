/** The PDF library writes a path down as numbers: one for each step, then its points. */
const pointNumbers = [2, 2, 6, 4, 0];
const moveTo = 0;
const lineTo = 1;
const closePath = 4;

/** Shorter ones are drawn as they are. In numbers. */
const shortPath = 600;
const mostSteps = 10_000;
/** How often a piece may cross the whole drawing. */
const mostCrossings = 200;
/**
 * Browsers sort the edges of an area anew for each row of pixels. A page of outlined text has 100,000 edges and some
 * hundred crossings.
 */
const mostAreaWork = 100_000_000;
/** What a crossing costs beside the sorting, in edges. */
const edgesOfCrossing = 40_000;

/**
 * A browser draws a path at once, which takes seconds for thousands of wide lines or of areas on each other. Lines come
 * back in pieces, cut between their parts where it can be. Areas can't be cut: they lose what is beyond all measure.
 */
export function cutPath(path: Float32Array, minMax: Float32Array, isLine: boolean): Float32Array[] {
	if (path.length < shortPath) {
		return [path];
	}
	const [left = 0, top = 0, right = 0, bottom = 0] = minMax;
	const size = Math.max(right - left, bottom - top);
	const pieces: number[][] = [];
	let piece: number[] = [];
	let steps = 0;
	let length = 0;
	let [x, y, startX, startY] = [0, 0, 0, 0];
	let isPartCut = false;
	for (let index = 0; index < path.length; ) {
		const step = path[index] ?? closePath;
		const points = path.subarray(index + 1, index + 1 + (pointNumbers[step] ?? 0));
		index += 1 + points.length;
		const fullness = Math.max(steps / mostSteps, length / size / mostCrossings);
		if (isLine && fullness > (step === moveTo ? 1 : 2)) {
			pieces.push(piece);
			piece = step === moveTo ? [] : [moveTo, x, y];
			isPartCut = true;
			steps = 0;
			length = 0;
		} else if (!isLine && (length / size) * (steps + edgesOfCrossing) > mostAreaWork) {
			break;
		}
		if (step === moveTo) {
			[startX = 0, startY = 0] = points;
			[x, y] = [startX, startY];
			isPartCut = false;
		}
		if (step === closePath && isPartCut) {
			piece.push(lineTo, startX, startY);
		} else {
			piece.push(step, ...points);
		}
		if (step === closePath) {
			[x, y] = [startX, startY];
		}
		for (let at = 0; at < points.length; at += 2) {
			const [nextX = 0, nextY = 0] = points.subarray(at);
			length += Math.abs(nextX - x) + Math.abs(nextY - y);
			[x, y] = [nextX, nextY];
		}
		steps++;
	}
	return [...pieces, piece].map((numbers) => new Float32Array(numbers));
}
