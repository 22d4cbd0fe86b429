import { countAll, getAttribute } from "../../../core/dom/documentMembers.ts";

/** Stands on elements whose content is laid out later. */
export const deferredAttribute = "data-lumestra-deferred";
/** Its value on those that take no room until then. */
export const hiddenValue = "hidden";
/** Stands on the style that hides them. */
export const deferredStyleAttribute = "data-lumestra-deferred-style";

export function isDeferred(element: Element): boolean {
	return getAttribute(element, deferredAttribute) === hiddenValue;
}

/** Whether a chapter is laid out bit by bit. */
export function hasDeferredContent(root: Element): boolean {
	return countAll(root, `[${deferredStyleAttribute}]`) > 0;
}
