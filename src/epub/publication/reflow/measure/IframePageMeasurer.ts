import { rootOf } from "../../../../core/dom/documentMembers.ts";
import { RfElement } from "../dom/RfElement.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import type { IReflowPageMeasurer } from "../reflowTypes.ts";

/** Takes the size of a page from a frame that is exactly as large as one. */
export class IframePageMeasurer implements IReflowPageMeasurer {
	/** For embedders. */
	readonly name = "IframePageMeasurer";
	readonly #frameWindow: Window;
	readonly #root: Element;

	constructor(iframe: HTMLIFrameElement) {
		const root = iframe.contentDocument && rootOf(iframe.contentDocument);
		if (!root) {
			throw new ReflowEngineError(ReflowEngineErrorType.IFRAME_NOT_READY, "iframe.contentDocument empty");
		}
		if (!iframe.contentWindow) {
			throw new ReflowEngineError(ReflowEngineErrorType.IFRAME_NOT_READY, "iframe.contentWindow empty");
		}
		this.#root = root;
		this.#frameWindow = iframe.contentWindow;
	}

	isPageMeasurerFor(): boolean {
		return true;
	}

	/** One pixel more than there is: offsets are rounded, and a page must not end early for that. */
	getPageHeight(): number {
		const root = this.#readRootStyle();
		return (
			this.#frameWindow.innerHeight -
			root.getStyleAsNumber("borderBottomWidth") -
			root.getStyleAsNumber("borderTopWidth") -
			root.getStyleAsNumber("marginTop") -
			root.getStyleAsNumber("marginBottom") +
			1
		);
	}

	getPageOffsetBottomLimit(): number {
		return this.getPageHeight();
	}

	getPagePaddingBottom(): number {
		return this.#readRootStyle().getStyleAsNumber("paddingBottom");
	}

	getPagePaddingTop(): number {
		return this.#readRootStyle().getStyleAsNumber("paddingTop");
	}

	#readRootStyle(): RfElement {
		return new RfElement(this.#root);
	}
}
