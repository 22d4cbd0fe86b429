/*
 * Goes over the rules and then the style attributes, and edits both in place. Transitions are
 * moved out into CSS text of their own, while animations stay where they are and get an extra rule
 * that pauses them. What came from rules is handed back as stylesheets, what came from attributes
 * by its index in `styles.attributes`.
 */
import type { CssDeclaration, CssRule } from "../cssRules.ts";
import type { StylePlace } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { writeDeclarations, writeRules } from "../writeCss.ts";

const transitionProperty = /^(?:-\w+-)?transition(?:-|$)/;
/**
 * The other longhands, such as `animation-duration`, start nothing without a name, so they alone
 * need no pause.
 */
const animationProperty = /^(?:-\w+-)?animation(?:-name)?$/;

/** Takes transitions out and pauses animations, so that a page which nobody sees stands still. */
export const animationExtractor: StylesheetPlugin<"animationExtractor"> = (styles) => {
	const pauses: CssRule[] = [];
	const transitions: CssRule[] = [];
	styles.forEachRule((rule, place) => {
		if (rule.kind !== "style") {
			return;
		}
		if (rule.declarations.some(isAnimation)) {
			pauses.push(putInPlace({ ...rule, declarations: pausedDeclarations }, place));
		}
		const taken = rule.declarations.filter(isTransition);
		if (taken.length > 0) {
			transitions.push(putInPlace({ ...rule, declarations: taken }, place));
			rule.declarations = rule.declarations.filter((declaration) => !isTransition(declaration));
		}
	});
	const transitionDeclarations: { index: number; declarationCss: string }[] = [];
	const pauseAnimationDeclarationsIndexes: number[] = [];
	for (const [index, attribute] of styles.attributes.entries()) {
		const taken = attribute.declarations.filter(isTransition);
		if (taken.length > 0) {
			transitionDeclarations.push({ index, declarationCss: writeDeclarations(taken) });
			attribute.declarations = attribute.declarations.filter((declaration) => !isTransition(declaration));
		}
		if (attribute.declarations.some(isAnimation)) {
			pauseAnimationDeclarationsIndexes.push(index);
		}
	}
	return {
		pauseAnimationStylesheet: writeRules(pauses),
		transitionStylesheet: writeRules(transitions),
		transitionDeclarations,
		pauseAnimationDeclarationsIndexes,
	};
};

/**
 * Important, because an `animation` shorthand sets the play state back to running and could
 * otherwise win over the pause.
 */
const pausedDeclarations: CssDeclaration[] = ["-webkit-animation-play-state", "animation-play-state"].map(
	(name) => ({ name, value: "paused", important: true }),
);

function isTransition({ name }: CssDeclaration): boolean {
	return transitionProperty.test(name);
}

function isAnimation({ name }: CssDeclaration): boolean {
	return animationProperty.test(name);
}

/** The rule under the same conditions as the one that it came from. */
function putInPlace(rule: CssRule, { parents }: StylePlace): CssRule {
	// Starts with the last parent as the innermost: parents [A, B] give A around B around the
	// rule. Each group is copied with this one rule in it, so its siblings aren't repeated.
	// Parents of other kinds are left out.
	return parents.reduceRight<CssRule>(
		(inner, parent) => (parent.kind === "group" ? { ...parent, rules: [inner] } : inner),
		rule,
	);
}
