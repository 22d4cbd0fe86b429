import type { OrphanTextPatternOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IOrphanTextPenalizer, IReflowPlugin } from "../reflowPluginTypes.ts";
import type { RangeScope } from "../scopes/RangeScope.ts";

/** Prices page ends after text that leads over to what follows, such as a colon. */
export class OrphanTextPatternPlugin implements IReflowPlugin, IOrphanTextPenalizer {
	readonly name = "OrphanTextPatternPlugin";
	readonly #rules: { pattern: RegExp; penalty: number }[];

	constructor(options: OrphanTextPatternOptions) {
		this.#rules = options.rules.map(({ pattern, flags, penalty }) => ({
			// With the flags "g" and "y" a pattern would go on where its last test ended.
			pattern: new RegExp(pattern, (flags ?? "").replace(/[gy]/g, "")),
			penalty: Math.trunc(penalty),
		}));
	}

	install(config: ReflowEngineConfig): void {
		if (this.#rules.length > 0) {
			config.orphanTextPenalizers.push(this);
		}
	}

	getOrphanTextPenalty(scope: RangeScope, fragmented: boolean): number {
		if (fragmented) {
			return 0;
		}
		const text = scope.getText();
		return this.#rules.reduce((sum, { pattern, penalty }) => sum + (pattern.test(text) ? penalty : 0), 0);
	}
}
