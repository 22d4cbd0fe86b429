import { createDefaultRendererOptions, type IRendererOptions } from "../rendererOptions.ts";

export interface IStackRendererOptions extends IRendererOptions {
	/** Pages then turn flat and without shadows. */
	disable3dPerspective: boolean;
	/** Keeps the depth while zoomed, for EPUBs on Android. */
	fixDisappearingCharactersInChromeForAndroid: boolean;
	pageTurnShadowMaxOpacity: number;
	/** Distance of the eye, in widths of a page. */
	perspectiveFactor: number;
	rendererBackgroundShadowOpacity: number;
	/** Between 0 and 1: how far a page follows the finger where there is no further page. */
	rubberBandElasticity: number;
	showPageTurnShadow: boolean;
	showRendererBackgroundShadow: boolean;
}

export function createDefaultStackOptions(): IStackRendererOptions {
	return {
		...createDefaultRendererOptions(),
		disable3dPerspective: false,
		fixDisappearingCharactersInChromeForAndroid: false,
		pageTurnShadowMaxOpacity: 0.5,
		perspectiveFactor: 2,
		rendererBackgroundShadowOpacity: 0.2,
		rubberBandElasticity: 0.65,
		showPageTurnShadow: true,
		showRendererBackgroundShadow: true,
	};
}
