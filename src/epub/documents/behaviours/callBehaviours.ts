import { Logger } from "../../../core/logging/Logger.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** One failing behaviour must not keep the others from their work. */
export function callBehaviours(
	behaviours: readonly IElementBehaviour[],
	phase: "attach" | "show" | "hide" | "detach",
): void {
	for (const behaviour of [...behaviours]) {
		try {
			behaviour[phase]?.();
		} catch (error) {
			Logger.logWarning(error);
		}
	}
}
