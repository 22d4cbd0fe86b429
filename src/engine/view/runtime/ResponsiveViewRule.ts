/** Says whether a renderer suits the page as it is now. */
export interface IResponsiveViewRule {
	matches(): boolean;
}

/** A media query, or a test of the host's own. */
export class ResponsiveViewRule implements IResponsiveViewRule {
	readonly #matches: () => boolean;

	constructor(rule: string | (() => boolean)) {
		if (typeof rule === "string") {
			const query = window.matchMedia(rule);
			this.#matches = () => query.matches;
		} else {
			this.#matches = typeof rule === "function" ? rule : () => true;
		}
	}

	matches(): boolean {
		return this.#matches();
	}
}

export type ResponsiveViewRuleInput = string | (() => boolean) | IResponsiveViewRule;

export function toResponsiveViewRule(
	rule: ResponsiveViewRuleInput | null | undefined,
): IResponsiveViewRule | null {
	if (rule === null || rule === undefined) {
		return null;
	}
	return typeof rule === "object" && typeof rule.matches === "function"
		? rule
		: new ResponsiveViewRule(rule as string | (() => boolean));
}
