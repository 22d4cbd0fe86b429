import { Logger } from "../../core/logging/Logger.ts";
import { CustomReaderViewContentLayout } from "../../core/readingsystem/viewEnumerations.ts";

const boxClass = "lumestra-custom-page-content";

/** Content of the host app's own, drawn into a box that the view gives it. */
export interface ICustomReaderViewContent {
	layout?: CustomReaderViewContentLayout;
	renderTo(element: HTMLElement): void;
	onRemoved?(element: HTMLElement): void;
}

/** One content shown in any number of elements, at most once in each. */
export class CustomReaderViewContent {
	readonly #content: ICustomReaderViewContent;
	readonly #boxes = new Map<Element, HTMLElement>();

	/** A text is markup, shown centred. */
	constructor(content: string | ICustomReaderViewContent) {
		this.#content = typeof content === "string" ? createMarkupContent(content) : content;
	}

	isIn(element: Element): boolean {
		return this.#boxes.has(element);
	}

	renderTo(element: Element): void {
		this.removeFrom(element);
		const box = element.ownerDocument.createElement("div");
		box.className =
			this.#content.layout === CustomReaderViewContentLayout.BLOCK
				? boxClass
				: `${boxClass} ${boxClass}--center`;
		element.appendChild(box);
		this.#boxes.set(element, box);
		callContent(() => this.#content.renderTo(box));
	}

	removeFrom(element: Element): void {
		const box = this.#boxes.get(element);
		if (box) {
			this.#boxes.delete(element);
			box.remove();
			callContent(() => this.#content.onRemoved?.(box));
		}
	}

	removeFromAll(): void {
		this.#removeWhere(() => true);
	}

	/** For elements that go away as a whole: their boxes would be kept here for ever. */
	removeFromInside(ancestor: Element): void {
		this.#removeWhere((element) => ancestor.contains(element));
	}

	#removeWhere(test: (element: Element) => boolean): void {
		for (const element of [...this.#boxes.keys()]) {
			if (test(element)) {
				this.removeFrom(element);
			}
		}
	}
}

/** A host's mistake costs its own box, not the page turn that shows it. */
function callContent(call: () => void): void {
	try {
		call();
	} catch (error) {
		Logger.logError(error);
	}
}

function createMarkupContent(markup: string): ICustomReaderViewContent {
	return {
		renderTo(element) {
			element.innerHTML = markup;
		},
	};
}

/** The spinner that a view shows until the host sets something else. */
export function createDefaultLoader(): CustomReaderViewContent {
	return new CustomReaderViewContent({
		renderTo(element) {
			const loader = appendBox(element, "lumestra-loader");
			appendBox(loader, "lumestra-loader__picture");
			appendBox(loader, "lumestra-loader__spinner");
		},
	});
}

function appendBox(parent: HTMLElement, className: string): HTMLElement {
	const box = parent.ownerDocument.createElement("div");
	box.className = className;
	return parent.appendChild(box);
}
