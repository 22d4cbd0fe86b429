import { createObjectUrl, revokeObjectUrl } from "../../../core/platform/objectUrls.ts";

/** Of the small copy that is looked at. Its proportions don't matter. */
const side = 64;
const firstSide = side * 4;
/** Of the light of white: what gives less can hardly be told from a dark page. */
const leastLight = 0.1;
/** Of all that can be seen: a label below a drawing has more, the round corners of a photograph have less. */
const leastShare = 0.01;
/** Of all that can be seen: a shape that is dark all over is lost as well, however thick. */
const leastShareOfShape = 0.8;
/** In the small copy, from a line to the nothing beside it. */
const lineReach = 3;

/** Whether a picture has dark lines on a transparent ground: on a dark page nobody would see them. */
export async function hasLooseInk(picture: Blob | string): Promise<boolean> {
	const copy = typeof picture === "string" ? await loadImage(picture) : await loadCopy(picture);
	const hasInk = showsLooseInk(copy);
	if ("close" in copy) {
		copy.close();
	}
	return hasInk;
}

export function showsLooseInk(picture: CanvasImageSource): boolean {
	const context = document.createElement("canvas").getContext("2d");
	if (!context) {
		return false;
	}
	context.canvas.width = firstSide;
	context.canvas.height = firstSide;
	context.imageSmoothingQuality = "high";
	context.globalCompositeOperation = "copy";
	context.drawImage(picture, 0, 0, firstSide, firstSide);
	// By halves: at one go thin lines fall between the pixels in WebKit.
	for (let from = firstSide; from > side; from /= 2) {
		context.drawImage(context.canvas, 0, 0, from, from, 0, 0, from / 2, from / 2);
	}
	return isInkLoose(context.getImageData(0, 0, side, side).data);
}

async function loadCopy(picture: Blob): Promise<HTMLImageElement | ImageBitmap> {
	try {
		// Decodes large pictures beside the page's thread.
		return await createImageBitmap(picture, {
			resizeWidth: firstSide,
			resizeHeight: firstSide,
			resizeQuality: "medium",
		});
	} catch {
		// Browsers make no bitmaps of SVG.
		const url = createObjectUrl(picture);
		try {
			return await loadImage(url);
		} finally {
			revokeObjectUrl(url);
		}
	}
}

export async function loadImage(url: string): Promise<HTMLImageElement> {
	const image = new Image();
	image.src = url;
	await image.decode();
	return image;
}

function isInkLoose(pixels: Uint8ClampedArray): boolean {
	const alphaAt = (x: number, y: number) =>
		x < 0 || y < 0 || x >= side || y >= side ? 255 : (pixels[(y * side + x) * 4 + 3] ?? 255);
	const endsTowards = (x: number, y: number, stepX: number, stepY: number) => {
		for (let step = 1; step <= lineReach; step++) {
			if (alphaAt(x + step * stepX, y + step * stepY) < alphaAt(x, y) / 2) {
				return true;
			}
		}
		return false;
	};
	let visible = 0;
	let dark = 0;
	let edges = 0;
	let lines = 0;
	for (let y = 0; y < side; y++) {
		for (let x = 0; x < side; x++) {
			const alpha = alphaAt(x, y);
			const [red = 0, green = 0, blue = 0] = pixels.subarray((y * side + x) * 4);
			// The eye sees light by about the square of the numbers, most of it in green.
			const light = (0.21 * red ** 2 + 0.72 * green ** 2 + 0.07 * blue ** 2) / 255 ** 2;
			visible += alpha;
			if (light < leastLight) {
				const around = [alpha, alphaAt(x - 1, y), alphaAt(x + 1, y), alphaAt(x, y - 1), alphaAt(x, y + 1)];
				const isLine =
					(endsTowards(x, y, -1, 0) && endsTowards(x, y, 1, 0)) ||
					(endsTowards(x, y, 0, -1) && endsTowards(x, y, 0, 1));
				dark += alpha;
				edges += Math.min(...around) < 128 ? alpha : 0;
				// The outline or the shadow of something light has nothing on one side only, and isn't missed.
				lines += isLine ? alpha : 0;
			}
		}
	}
	// A dark photograph has no edges inside the picture.
	const isShape = dark > visible * leastShareOfShape && edges > visible * leastShare;
	return isShape || lines > visible * leastShare;
}
