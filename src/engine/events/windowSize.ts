let size: { readonly width: number; readonly height: number } | null = null;

/** In CSS pixels. Every move of a finger asks for it, and the browser may lay the whole page out to answer. */
export function getWindowSize(): { readonly width: number; readonly height: number } {
	if (!size) {
		size = { width: window.innerWidth, height: window.innerHeight };
		const forget = () => {
			size = null;
		};
		window.addEventListener("resize", forget, { once: true });
	}
	return size;
}
