import { createDefaultRendererOptions, type IRendererOptions } from "../rendererOptions.ts";

export interface IFlipBookRendererOptions extends IRendererOptions {
	/** Keeps the depth while zoomed, for EPUBs on Android. */
	fixDisappearingCharactersInChromeForAndroid: boolean;
	/** Leaves the side of a spread that has no page open, without paper. */
	hideEmptySpreadSlots: boolean;
	pageFoldShadowOpacity: number;
	pageTurnShadowMaxOpacity: number;
	/** Distance of the eye, in widths of the open book. */
	perspectiveFactor: number;
	rendererBackgroundShadowOpacity: number;
	/** Between 0 and 1: how far a page follows the finger where there is no further page. */
	rubberBandElasticity: number;
	showPageFoldShadow: boolean;
	showPageTurnShadow: boolean;
	showRendererBackgroundShadow: boolean;
}

export function createDefaultFlipBookOptions(): IFlipBookRendererOptions {
	return {
		...createDefaultRendererOptions(),
		fixDisappearingCharactersInChromeForAndroid: false,
		hideEmptySpreadSlots: true,
		pageFoldShadowOpacity: 0.5,
		pageTurnShadowMaxOpacity: 0.2,
		perspectiveFactor: 2,
		rendererBackgroundShadowOpacity: 0.2,
		rubberBandElasticity: 0.65,
		showPageFoldShadow: false,
		showPageTurnShadow: true,
		showRendererBackgroundShadow: true,
	};
}
