import type { Locator } from "../core/locators/Locator.ts";
import type { LocatorFactory } from "../core/locators/LocatorFactory.ts";

export class LocatorUtils {
	/** Whether a locator names the publication, by its own URL or by one that the host gave it in addition. */
	static isLocatorSourceUrlInPublication(
		locator: Locator,
		locatorFactory: LocatorFactory,
		defaultLocatorUrl: string,
		additionalLocatorUrls: readonly string[],
	): boolean {
		const sourceUrl = locator.getSourceUrl();
		const urls = [defaultLocatorUrl, ...additionalLocatorUrls];
		return (
			urls.includes(sourceUrl) ||
			// Hosts may write a URL in another form than the parser gives every locator.
			urls.some((url) => locatorFactory.parse(url).locator?.getSourceUrl() === sourceUrl)
		);
	}
}
