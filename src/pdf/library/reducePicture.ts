export interface Picture {
	readonly data: Uint8Array | Uint8ClampedArray;
	readonly width: number;
	readonly height: number;
	/** As the library numbers them: 1 for a bit, 2 for three colours, 3 with the opacity of each pixel. 0 is a stencil of bits. */
	readonly kind: number;
}

export interface ReducedPicture {
	/** Three colours and the opacity of each pixel. */
	readonly data: Uint8ClampedArray<ArrayBuffer>;
	readonly width: number;
	readonly height: number;
}

interface Square {
	readonly left: number;
	readonly top: number;
	readonly right: number;
	readonly bottom: number;
}

/**
 * Makes one pixel of each square whose sides are as long as `factor`. Browsers take up to ten bytes for every pixel that they
 * reduce themselves, and a scanned newspaper has a hundred million.
 */
export function reducePicture(picture: Picture, factor: number, isInverse = false): ReducedPicture {
	const columns = Math.min(factor, picture.width);
	const rows = Math.min(factor, picture.height);
	const width = Math.floor(picture.width / columns);
	const height = Math.floor(picture.height / rows);
	const data = new Uint8ClampedArray(width * height * 4);
	const square = { left: 0, top: 0, right: 0, bottom: 0 };
	for (let index = 0; index < width * height; index++) {
		square.left = (index % width) * columns;
		square.top = Math.floor(index / width) * rows;
		square.right = square.left + columns;
		square.bottom = square.top + rows;
		if (picture.kind > 1) {
			mixColours(picture, square, data, index * 4);
			continue;
		}
		const share = countOnes(picture, square) / (columns * rows);
		const light = 255 * (isInverse ? 1 - share : share);
		const isStencil = picture.kind === 0;
		data.fill(isStencil ? 0 : light, index * 4, index * 4 + 3);
		data[index * 4 + 3] = isStencil ? 255 - light : 255;
	}
	return { data, width, height };
}

function countOnes({ data, width }: Picture, { left, top, right, bottom }: Square): number {
	const rowLength = (width + 7) >> 3;
	let ones = 0;
	for (let y = top; y < bottom; y++) {
		for (let x = left; x < right; x++) {
			// Where a file ends too early, the paper is white.
			ones += ((data[y * rowLength + (x >> 3)] ?? 255) >> (7 - (x & 7))) & 1;
		}
	}
	return ones;
}

function mixColours(
	{ data, width, kind }: Picture,
	{ left, top, right, bottom }: Square,
	mixed: Uint8ClampedArray,
	place: number,
): void {
	const channels = kind + 1;
	let [red, green, blue, opacity] = [0, 0, 0, 0];
	for (let y = top; y < bottom; y++) {
		const end = (y * width + right) * channels;
		for (let index = (y * width + left) * channels; index < end; index += channels) {
			// What can't be seen doesn't colour what is beside it.
			const weight = channels === 4 ? (data[index + 3] ?? 0) : 255;
			red += (data[index] ?? 255) * weight;
			green += (data[index + 1] ?? 255) * weight;
			blue += (data[index + 2] ?? 255) * weight;
			opacity += weight;
		}
	}
	if (opacity > 0) {
		mixed[place] = red / opacity;
		mixed[place + 1] = green / opacity;
		mixed[place + 2] = blue / opacity;
		mixed[place + 3] = opacity / ((right - left) * (bottom - top));
	}
}
