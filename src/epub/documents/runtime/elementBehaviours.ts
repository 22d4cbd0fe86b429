/*
 * Searches the document for marker attributes and wraps what it finds in behaviour objects, which
 * the caller attaches and later shows. It searches once, so the body must already be in place, and
 * elements added afterwards get no behaviour.
 */
import { findAllInDocument, rootOf } from "../../../core/dom/documentMembers.ts";
import { AutoplayBehaviour } from "../behaviours/AutoplayBehaviour.ts";
import {
	InlineAnimationBehaviour,
	PauseAnimationStylesheetBehaviour,
	TransitionStylesheetBehaviour,
} from "../behaviours/animationBehaviours.ts";
import type { IElementBehaviour } from "../behaviours/ElementBehaviourRegistry.ts";
import { headElementOf } from "../preparation/ContentDocumentTransformer.ts";

/** What begins to move or play when the document is shown. */
export function createElementBehaviours(transitionStylesheet: string | null): IElementBehaviour[] {
	const find = (selector: string) => findAllInDocument(document, selector);
	const root = rootOf(document);
	// Only the first pause style is used. Without a root or a transition stylesheet the last entry
	// is left out.
	return [
		...find("[data-lumestra-css-pause-animation]")
			.slice(0, 1)
			.map((style) => new PauseAnimationStylesheetBehaviour(style)),
		...find("[data-lumestra-css-transition], [data-lumestra-css-animation-original]").map(
			(element) => new InlineAnimationBehaviour(element),
		),
		...find("[data-lumestra-autoplay]").map((element) => new AutoplayBehaviour(element as HTMLMediaElement)),
		...(root && transitionStylesheet
			? [new TransitionStylesheetBehaviour(headElementOf(document, root), transitionStylesheet)]
			: []),
	];
}
