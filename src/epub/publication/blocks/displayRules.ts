import { createHtmlElement, getAttribute, insertNode } from "../../../core/dom/documentMembers.ts";
import { answerColorQuestions } from "../../documents/css/phoneColors.ts";
import { splitList } from "../../documents/worker/cssValues.ts";

export type HidingProperty = "display" | "visibility";

/** Whether the property leaves what a selector finds on the page. */
export interface DisplayRule {
	readonly property: HidingProperty;
	readonly selector: string;
	readonly isShown: boolean;
	/** The heaviest rule of an element holds and, of equal ones, the last. */
	readonly weight: number;
}

const weights = { browser: -1, id: 1e6, class: 1e3, type: 1, attribute: 1e9, important: 1e10 };

export const hiddenAttributeRule: DisplayRule = {
	property: "display",
	selector: "[hidden]",
	isShown: false,
	weight: weights.browser,
};

const hidingValues: Readonly<Record<HidingProperty, RegExp>> = {
	display: /^none$/i,
	visibility: /^(?:hidden|collapse)$/i,
};

const ownStyles: Readonly<Record<HidingProperty, RegExp>> = {
	display: /(?:^|;)\s*display\s*:\s*([\w-]+)\s*(!\s*important)?/i,
	visibility: /(?:^|;)\s*visibility\s*:\s*([\w-]+)\s*(!\s*important)?/i,
};

/** In their order. Those that the stylesheet imports are asked for. */
export async function readDisplayRules(
	css: string,
	fetchImport: (href: string) => Promise<DisplayRule[]>,
): Promise<DisplayRule[]> {
	if (!/(?:display|visibility)\s*:|@import/i.test(css)) {
		return [];
	}
	// A document that is never shown loads nothing and applies no policy.
	const document = window.document.implementation.createHTMLDocument("");
	const element = createHtmlElement(document, "style") as HTMLStyleElement;
	element.textContent = css;
	insertNode(document.head, element, null);
	const rules: (DisplayRule[] | Promise<DisplayRule[]>)[] = [];
	for (const rule of walkRules(element.sheet?.cssRules)) {
		rules.push(rule instanceof CSSImportRule ? fetchImport(rule.href) : readStyleRule(rule));
	}
	return (await Promise.all(rules)).flat();
}

export function isMediaShown(media: string | null | undefined): boolean {
	return !media || window.matchMedia(answerColorQuestions(media)).matches;
}

/**
 * By the rules, of which those that hold against others come first, and the element's own style. Null when neither says
 * anything.
 */
export function isShownBy(
	property: HidingProperty,
	element: Element,
	rules: readonly DisplayRule[],
): boolean | null {
	const [, own, important] = ownStyles[property].exec(getAttribute(element, "style") ?? "") ?? [];
	let weight = own ? weights.attribute + (important ? weights.important : 0) : Number.NEGATIVE_INFINITY;
	let isShown = own ? !hidingValues[property].test(own) : null;
	for (const rule of rules) {
		if (
			rule.property === property &&
			rule.weight > weight &&
			Element.prototype.matches.call(element, rule.selector)
		) {
			({ weight, isShown } = rule);
		}
	}
	return isShown;
}

function* walkRules(rules: CSSRuleList | undefined): Generator<CSSStyleRule | CSSImportRule> {
	for (const rule of Array.from(rules ?? [])) {
		if (
			rule instanceof CSSStyleRule ||
			(rule instanceof CSSImportRule && isMediaShown(rule.media.mediaText))
		) {
			yield rule;
		} else if (
			(rule instanceof CSSMediaRule && isMediaShown(rule.media.mediaText)) ||
			(rule instanceof CSSSupportsRule && CSS.supports(rule.conditionText))
		) {
			yield* walkRules(rule.cssRules);
		}
	}
}

function readStyleRule({ selectorText, style }: CSSStyleRule): DisplayRule[] {
	return (["display", "visibility"] as const).flatMap((property) => {
		const value = style.getPropertyValue(property);
		const importance = style.getPropertyPriority(property) ? weights.important : 0;
		return (value ? splitSelectors(selectorText) : []).map((selector) => ({
			property,
			selector,
			isShown: !hidingValues[property].test(value),
			weight: importance + getSpecificity(selector),
		}));
	});
}

/** Only those that can be asked for, with any namespace in place of declared ones. */
function splitSelectors(list: string): string[] {
	return splitList(list)
		.map((selector) => selector.replace(/(^|[\s>+~([])[\w-]+\|(?!=)/g, "$1*|"))
		.filter(isQuery);
}

function isQuery(selector: string): boolean {
	try {
		window.document.documentElement.matches(selector);
		return true;
	} catch {
		return false;
	}
}

function getSpecificity(selector: string): number {
	const plain = selector.replace(/"[^"]*"/g, "");
	const count = (part: RegExp) => plain.match(part)?.length ?? 0;
	return (
		count(/#/g) * weights.id +
		count(/\.[^\d\s]|\[|[^:]:(?!:|is\(|not\(|where\(|has\()/g) * weights.class +
		count(/(?:^|[\s>+~(|])[a-z]/gi) * weights.type
	);
}
