const defaultTimeout = 4000;

/** A rectangle of one colour. All of the text must be Latin-1. */
export function createBlankSvgImageDataUri(width: number, height: number, fill: string): string {
	const svg = `<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
    <path d="M0 0h${width}v${height}H0z" fill="${fill}"/>
</svg>
`;
	return `data:image/svg+xml;base64,${btoa(svg)}`;
}

/** Fails, without a reason, when the image can't be loaded. A time-out is no failure. */
export function waitUntilImageLoaded(image: HTMLImageElement, timeout = defaultTimeout): Promise<void> {
	if (image.complete) {
		return Promise.resolve();
	}
	return new Promise((resolve, reject) => {
		const settle = (action: () => void) => () => {
			clearTimeout(timer);
			image.removeEventListener("load", loaded);
			image.removeEventListener("error", failed);
			image.removeEventListener("abort", failed);
			action();
		};
		const loaded = settle(resolve);
		const failed = settle(reject);
		const timer = setTimeout(
			settle(() => {
				console.warn("ImageUtils.waitUntilImageLoaded() timed out.");
				resolve();
			}),
			timeout,
		);
		image.addEventListener("load", loaded);
		image.addEventListener("error", failed);
		image.addEventListener("abort", failed);
	});
}
