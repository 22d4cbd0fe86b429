import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";

const timeoutMs = 5000;

/** Settles when a script or stylesheet was loaded, or can't be; false when it takes too long. */
export function waitForLoad(element: Element): Promise<boolean> {
	return new Promise((resolve) => {
		const timer = setTimeout(() => resolve(false), timeoutMs);
		const settle = (event: Event) => {
			clearTimeout(timer);
			if (event.type === "error") {
				Logger.logWarning("Unable to load", getAttribute(element, "src") ?? getAttribute(element, "href"));
			}
			resolve(true);
		};
		element.addEventListener("load", settle);
		element.addEventListener("error", settle);
	});
}
