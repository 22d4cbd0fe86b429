const assumedCharacterWidth = 5;

let context: CanvasRenderingContext2D | null | undefined;
let measuredFamily: string | null = null;

/** In one size for all texts: only the ratio of two widths in the same font has a meaning. */
export function measureTextWidth(text: string, fontFamily = "sans-serif"): number {
	if (context === undefined) {
		const canvas = document.createElement("canvas");
		canvas.width = 1;
		canvas.height = 1;
		context = canvas.getContext("2d", { alpha: false });
	}
	if (context && measuredFamily !== fontFamily) {
		context.font = `10px ${fontFamily}`;
		measuredFamily = fontFamily;
	}
	return context ? context.measureText(text).width : text.length * assumedCharacterWidth;
}
