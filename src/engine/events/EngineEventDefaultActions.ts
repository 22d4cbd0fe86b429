import { logFailure } from "../../core/logging/logFailure.ts";
import { NavigationIntentEngineEvent } from "./documentEvents.ts";
import type { EngineEvent } from "./EngineEvent.ts";

/** What happens after an event unless a listener prevents it. */
export class EngineEventDefaultActions {
	/** A link inside what the view shows turns the view to its target. */
	static async handleEngineEvent(event: EngineEvent): Promise<void> {
		if (event instanceof NavigationIntentEngineEvent && event.internalNavigation) {
			try {
				await event.readerView.goTo(event.locator);
			} catch (error) {
				logFailure(error);
			}
		}
	}
}
