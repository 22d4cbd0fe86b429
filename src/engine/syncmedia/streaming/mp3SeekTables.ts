import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { clamp } from "../../../core/util/clamp.ts";

export interface Mp3SeekPoint {
	/** Counted from the start of the file. */
	readonly byteOffset: number;
	readonly timeMs: number;
}

/** Tells where in a file to start reading for a time. */
export interface Mp3SeekTable {
	/** Offers the place of a frame; a table may pass it over. */
	addSeekPoint(byteOffset: number, timeMs: number): void;
	findSeekPoint(timeMs: number): Mp3SeekPoint;
	getName(): string;
}

/** For a constant bit rate. */
export class CbrSeekTable implements Mp3SeekTable {
	readonly #firstFrameStart: number;
	readonly #bitrate: number;

	constructor(firstFrameStart: number, bitrate: number) {
		this.#firstFrameStart = firstFrameStart;
		this.#bitrate = bitrate;
	}

	addSeekPoint(): void {}

	findSeekPoint(timeMs: number): Mp3SeekPoint {
		return { byteOffset: Math.trunc(this.#firstFrameStart + (timeMs * this.#bitrate) / 8000), timeMs };
	}

	getName(): string {
		return "CBR";
	}
}

const seekPointDistance = 100_000;

/** Learns exact places while the file is read; beyond them one has to read on from the last. */
export class FrameScanSeekTable implements Mp3SeekTable {
	readonly #firstPoint: Mp3SeekPoint;
	#lastPoint: Mp3SeekPoint;
	readonly #points: Mp3SeekPoint[];

	constructor(firstFrameStart: number) {
		this.#firstPoint = { byteOffset: firstFrameStart, timeMs: 0 };
		this.#lastPoint = this.#firstPoint;
		this.#points = [this.#firstPoint];
	}

	addSeekPoint(byteOffset: number, timeMs: number): void {
		if (byteOffset > this.#lastPoint.byteOffset + seekPointDistance) {
			this.#lastPoint = { byteOffset, timeMs };
			this.#points.push(this.#lastPoint);
		}
	}

	findSeekPoint(timeMs: number): Mp3SeekPoint {
		const points = this.#points;
		const index = binarySearch(points.length, (i) => timeMs - (points[i]?.timeMs ?? 0), "before");
		return points[index] ?? this.#firstPoint;
	}

	getName(): string {
		return "Frame scan";
	}
}

/** For a variable bit rate whose first frame holds a table of contents: quick, but coarse. */
export class XingSeekTable implements Mp3SeekTable {
	readonly #toc: Uint8Array;
	readonly #firstFrameStart: number;
	readonly #fileSize: number;
	readonly #durationMs: number;

	constructor(toc: Uint8Array, firstFrameStart: number, fileSize: number, durationMs: number) {
		this.#toc = toc;
		this.#firstFrameStart = firstFrameStart;
		this.#fileSize = fileSize;
		this.#durationMs = durationMs;
	}

	addSeekPoint(): void {}

	findSeekPoint(timeMs: number): Mp3SeekPoint {
		const time = clamp(timeMs, 0, this.#durationMs);
		const percent = this.#durationMs > 0 ? (100 * time) / this.#durationMs : 0;
		const index = Math.floor(percent);
		const place = this.#toc[index];
		if (place === undefined) {
			return { byteOffset: this.#fileSize, timeMs };
		}
		const exactPlace = place + ((this.#toc[index + 1] ?? 256) - place) * (percent - index);
		const size = this.#fileSize - this.#firstFrameStart;
		return { byteOffset: Math.trunc(this.#firstFrameStart + (exactPlace * size) / 256), timeMs };
	}

	getName(): string {
		return "XING";
	}
}
