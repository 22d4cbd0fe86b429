import { localNameOf } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { callBehaviours } from "./callBehaviours.ts";

/** What one element of a shown document does besides being displayed. Every operation may be missing. */
export interface IElementBehaviour {
	/** Behaviours of a higher priority are called first; without one it counts as 0. */
	readonly priority?: number;
	/** The document was loaded and prepared. */
	attach?(): void;
	/** The page became visible. */
	show?(): void;
	/** The page left the view but stays loaded. */
	hide?(): void;
	/** The document goes away. */
	detach?(): void;
}

/** Recognises elements and gives each its behaviour. Keeps nothing about the documents it has served. */
export interface IElementBehaviourFactory {
	createBehaviour(element: Element): IElementBehaviour;
	matchesElement(element: Element, localName: string, document: Document): boolean;
	/** Whether only the first matching element of a document is served. */
	isSingleUse(): boolean;
}

/** Gives the elements of one document at a time their behaviours and leads these through its life. */
export class ElementBehaviourRegistry {
	#factories: IElementBehaviourFactory[] = [];
	#behaviours: IElementBehaviour[] = [];

	addBehaviourFactory(factory: IElementBehaviourFactory): void {
		this.#factories.push(factory);
	}

	/** The behaviours stay: call `detach` first. */
	destroy(): void {
		this.#factories = [];
	}

	detach(): void {
		callBehaviours(this.#behaviours, "detach");
		this.#behaviours = [];
	}

	hide(): void {
		callBehaviours(this.#behaviours, "hide");
	}

	attach(): void {
		callBehaviours(this.#behaviours, "attach");
	}

	show(): void {
		callBehaviours(this.#behaviours, "show");
	}

	applyToElementTree(root: Element): void {
		const factories = [...this.#factories];
		const created: IElementBehaviour[] = [];
		const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT);
		const ownerDocument = root.ownerDocument;
		for (
			let element: Element | null = root;
			element && factories.length > 0;
			element = walker.nextNode() as Element | null
		) {
			for (const factory of [...factories]) {
				try {
					if (factory.matchesElement(element, localNameOf(element), ownerDocument)) {
						created.push(factory.createBehaviour(element));
						if (factory.isSingleUse()) {
							factories.splice(factories.indexOf(factory), 1);
						}
					}
				} catch (error) {
					Logger.logWarning(error);
				}
			}
		}
		created.sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
		this.#behaviours.push(...created);
	}
}
