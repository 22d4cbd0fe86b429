const assumedCharacterWidth = 5;

let context: CanvasRenderingContext2D | null | undefined;

/** In one font for all texts: only the ratio of two widths has a meaning. */
export function measureTextWidth(text: string): number {
	if (context === undefined) {
		const canvas = document.createElement("canvas");
		canvas.width = 1;
		canvas.height = 1;
		context = canvas.getContext("2d", { alpha: false });
		if (context) {
			context.font = "10px sans-serif";
		}
	}
	return context ? context.measureText(text).width : text.length * assumedCharacterWidth;
}
