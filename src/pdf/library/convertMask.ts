/** What lets a drawing through, as the library holds it. */
export interface SoftMask {
	readonly canvas: HTMLCanvasElement;
	readonly context: CanvasRenderingContext2D;
	/** Where its canvas lies on the page's. */
	readonly offsetX: number;
	readonly offsetY: number;
	readonly subtype: "Alpha" | "Luminosity";
	/** The colour below and around it, "#rrggbb". Black without one. */
	readonly backdrop?: string | null | undefined;
	/** The opacity that each of 256 steps stands for. */
	readonly transferMap: Uint8Array | null;
}

/**
 * Turns the light of a mask into opacity. The library leaves that to the `filter` of canvases, which WebKit doesn't have:
 * soft shadows become dark blocks there.
 */
export function convertMask(mask: SoftMask, page: HTMLCanvasElement): SoftMask {
	const { backdrop, canvas, context, offsetX, offsetY, subtype, transferMap } = mask;
	if (subtype === "Alpha" && !transferMap) {
		return mask;
	}
	const isLight = subtype === "Luminosity";
	const colour = isLight && backdrop ? Number.parseInt(backdrop.slice(1), 16) : 0;
	const ground = getLight(colour >> 16, (colour >> 8) & 255, colour & 255);
	const transfer = (value: number) => transferMap?.[Math.round(value)] ?? value;
	const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
	const { data } = pixels;
	for (let index = 0; index < data.length; index += 4) {
		const opacity = data[index + 3] ?? 0;
		const light = isLight ? getLight(data[index] ?? 0, data[index + 1] ?? 0, data[index + 2] ?? 0) : 255;
		data[index + 3] = transfer(ground + ((light - ground) * opacity) / 255);
	}
	const converted = { ...mask, backdrop: null, subtype: "Alpha", transferMap: null } as const;
	const around = transfer(ground);
	if (around === 0) {
		context.putImageData(pixels, 0, 0);
		return converted;
	}
	// What lies beside the mask shows too.
	canvas.width = page.width;
	canvas.height = page.height;
	context.fillStyle = `rgba(0, 0, 0, ${around / 255})`;
	context.fillRect(0, 0, canvas.width, canvas.height);
	context.putImageData(pixels, offsetX, offsetY);
	return { ...converted, offsetX: 0, offsetY: 0 };
}

function getLight(red: number, green: number, blue: number): number {
	return red * 0.3 + green * 0.59 + blue * 0.11;
}
