import { cloneNode } from "../../../../core/dom/documentMembers.ts";
import { moveChildren } from "../../../../core/dom/moveChildren.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IElementFragmenter, IReflowPlugin, ITextFragmenter } from "../reflowPluginTypes.ts";

/** Splits every element and text that no other plugin claims. Installed on first need. */
export class DefaultFragmenterPlugin implements IReflowPlugin, IElementFragmenter, ITextFragmenter {
	readonly name = "DefaultFragmenterPlugin";

	install(config: ReflowEngineConfig): void {
		config.elementFragmenters.push(this);
		config.textFragmenters.push(this);
	}

	isFragmenterForElement(): boolean {
		return true;
	}

	isFragmenterForText(): boolean {
		return true;
	}

	breakElement(element: Element, offset: number): Element {
		const piece = cloneNode(element, false);
		moveChildren(element, piece, offset);
		return piece;
	}

	breakText(text: Text, offset: number): Text {
		const piece = text.cloneNode() as Text;
		piece.data = text.data.slice(0, offset);
		// With "deleteData" Chromium shapes the whole paragraph at once, and again for the next layout.
		text.data = text.data.slice(offset);
		return piece;
	}
}
