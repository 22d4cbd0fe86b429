import { rootOf } from "../../../../core/dom/documentMembers.ts";
import type { RfElement } from "../dom/RfElement.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowPageMeasurer } from "../reflowTypes.ts";
import { ParentScope } from "./ParentScope.ts";

/** The content root. It also knows the size of the page. */
export class RootScope extends ParentScope {
	/** Names of XML elements keep their case. */
	readonly isXml: boolean;
	#offsetFromRootElement: number | undefined;
	#pageHeight: number | undefined;
	#pageOffsetBottomLimit: number | undefined;
	#pagePaddingBottom: number | undefined;
	#pagePaddingTop: number | undefined;
	readonly #pageMeasurer: IReflowPageMeasurer;

	constructor(
		config: ReflowEngineConfig,
		element: HTMLElement,
		rfElement: RfElement,
		pageMeasurer: IReflowPageMeasurer,
	) {
		super(config, null, element, rfElement);
		this.#pageMeasurer = pageMeasurer;
		this.isXml = element.tagName === element.tagName.toLowerCase();
	}

	override get root(): RootScope {
		return this;
	}

	/**
	 * Browsers answer 0 for the offset of a body, whatever its margin. All other offsets count from the root element,
	 * whose own margin isn't part of them.
	 */
	override getOffsetTop(): number {
		this.#offsetFromRootElement ??=
			this.getBoundingClientRect().top -
			(rootOf(this.element.ownerDocument)?.getBoundingClientRect().top ?? 0);
		return this.#offsetFromRootElement;
	}

	getPageContentHeight(withPadding: boolean): number {
		this.#pageHeight ??= this.#pageMeasurer.getPageHeight(this);
		return withPadding
			? this.#pageHeight
			: this.#pageHeight - this.getPagePaddingBottom() + this.getPagePaddingTop();
	}

	getPageOffsetBottomLimit(withPadding: boolean): number {
		this.#pageOffsetBottomLimit ??= this.#pageMeasurer.getPageOffsetBottomLimit(this);
		return this.#pageOffsetBottomLimit - (withPadding ? 0 : this.getPagePaddingBottom());
	}

	getPagePaddingBottom(): number {
		this.#pagePaddingBottom ??= this.#pageMeasurer.getPagePaddingBottom(this);
		return this.#pagePaddingBottom;
	}

	getPagePaddingTop(): number {
		this.#pagePaddingTop ??= this.#pageMeasurer.getPagePaddingTop(this);
		return this.#pagePaddingTop;
	}

	override getTotalNonUsableWhitespace(): number {
		return super.getTotalNonUsableWhitespace() + this.getPagePaddingTop() + this.getPagePaddingBottom();
	}
}
