import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { PublicationType } from "../../core/publication/enumerations.ts";
import type { ActiveTransformData, IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { applyStyle } from "./styleProperties.ts";

/** Gives pages that turn some depth. Zoomed pages lie flat: browsers draw their text sharper then. */
export class Perspective {
	readonly #element: HTMLElement;
	readonly #distance: string;
	#zoomed = false;

	constructor(element: HTMLElement, distancePx: number) {
		this.#element = element;
		this.#distance = `${distancePx}px`;
		this.#set(this.#distance);
	}

	applyTransform(
		transform: ActiveTransformData | null,
		host: IRendererRuntimeHost,
		options: { fixDisappearingCharactersInChromeForAndroid: boolean },
	): void {
		const zoomed = (transform?.scale ?? 1) > 1;
		if (zoomed !== this.#zoomed) {
			this.#zoomed = zoomed;
			const stays =
				!zoomed ||
				(options.fixDisappearingCharactersInChromeForAndroid && losesCharactersWithoutPerspective(host));
			this.#set(stays ? this.#distance : "");
		}
	}

	#set(perspective: string): void {
		applyStyle(this.#element, { perspective });
	}
}

/** Chrome on Android loses characters of EPUB pages when the perspective goes away under them. */
function losesCharactersWithoutPerspective(host: IRendererRuntimeHost): boolean {
	return (
		BrowserDetector.isOS("Android") &&
		host
			.getReaderPublications()
			.some((publication) => publication.getSourcePublication().getType() === PublicationType.EPUB)
	);
}
