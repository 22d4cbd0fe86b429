const sampleSize = "16px";

/** Resolves when the families are loaded or have failed, at the latest after the time-out. */
export function watchWebFonts(
	fonts: FontFaceSet | null,
	familyNames: readonly string[],
	timeout: number,
): Promise<void> {
	return new Promise((resolve) => {
		const timer = setTimeout(resolve, timeout);
		if (fonts) {
			const loads = familyNames.map((name) => fonts.load(`${sampleSize} ${JSON.stringify(name)}`));
			Promise.allSettled(loads).then(() => {
				clearTimeout(timer);
				resolve();
			});
		}
	});
}
