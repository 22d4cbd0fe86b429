/*
 * A browser fills a line that crosses the page 100,000 times in seconds, and nothing can stop it meanwhile. So the paths
 * that the library draws end somewhere. Maps and pages of outlined text cross theirs a few hundred times, plots of noise some
 * thousand.
 */
const mostCrossings = 20_000;

class LimitedPath extends Path2D {
	#x = 0;
	#y = 0;
	#left = Number.POSITIVE_INFINITY;
	#right = Number.NEGATIVE_INFINITY;
	#top = Number.POSITIVE_INFINITY;
	#bottom = Number.NEGATIVE_INFINITY;
	/** Also read by the changed library: see "scripts/pdfLimits.mjs". */
	drawnLength = 0;

	override moveTo(x: number, y: number): void {
		this.#extend(x, y);
		super.moveTo(x, y);
	}

	override lineTo(x: number, y: number): void {
		if (this.#admits(x, y)) {
			super.lineTo(x, y);
		}
	}

	override quadraticCurveTo(x1: number, y1: number, x: number, y: number): void {
		if (this.#admits(x1, y1) && this.#admits(x, y)) {
			super.quadraticCurveTo(x1, y1, x, y);
		}
	}

	override bezierCurveTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
		if (this.#admits(x1, y1) && this.#admits(x2, y2) && this.#admits(x, y)) {
			super.bezierCurveTo(x1, y1, x2, y2, x, y);
		}
	}

	override addPath(path: Path2D, transform: DOMMatrix2DInit = {}): void {
		if (path instanceof LimitedPath) {
			this.drawnLength += path.drawnLength * Math.hypot(transform.a ?? 1, transform.b ?? 0);
		}
		super.addPath(path, transform);
	}

	#admits(x: number, y: number): boolean {
		this.drawnLength += Math.abs(x - this.#x) + Math.abs(y - this.#y);
		this.#extend(x, y);
		const size = Math.max(this.#right - this.#left, this.#bottom - this.#top);
		return this.drawnLength <= size * mostCrossings;
	}

	#extend(x: number, y: number): void {
		this.#x = x;
		this.#y = y;
		this.#left = Math.min(this.#left, x);
		this.#right = Math.max(this.#right, x);
		this.#top = Math.min(this.#top, y);
		this.#bottom = Math.max(this.#bottom, y);
	}
}

window.Path2D = LimitedPath;
