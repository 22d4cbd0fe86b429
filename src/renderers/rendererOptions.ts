/** What all renderers of pages have in common. */
export interface IRendererOptions {
	/** Of a page turn. Null takes what suits the device. */
	animationDurationMs: number | null;
	disableAnimations: boolean;
	/** Of the fade after a jump. Null takes what suits the device. */
	goToAnimationDurationMs: number | null;
	/** Lets reflowable pages fill the view instead of keeping the preferred proportions. */
	ignoreAspectRatio: boolean;
	name: string;
	pageBackgroundColor: string;
}

let lastRendererNumber = 0;

/** One count for all kinds of renderers. */
export function createRendererName(): string {
	return `renderer_${++lastRendererNumber}`;
}

export function createDefaultRendererOptions(): IRendererOptions {
	return {
		animationDurationMs: null,
		disableAnimations: false,
		goToAnimationDurationMs: null,
		ignoreAspectRatio: false,
		name: createRendererName(),
		pageBackgroundColor: "#fff",
	};
}
