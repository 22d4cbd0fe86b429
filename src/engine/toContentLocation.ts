import type { AnyLocation, IContentLocation } from "./contracts/content.ts";
import type { IReaderPublication, LocatorInput } from "./contracts/publication.ts";
import { ReadingSystemUtils } from "./ReadingSystemUtils.ts";

/** Takes a location of any kind, or whatever the publication can read as a locator. */
export async function toContentLocation(
	location: AnyLocation | LocatorInput,
	readerPublication: Pick<IReaderPublication, "fetchContentLocation">,
): Promise<IContentLocation> {
	if (ReadingSystemUtils.isContentLocation(location)) {
		return location;
	}
	return ReadingSystemUtils.isUnresolvedContentLocation(location)
		? location.resolve()
		: readerPublication.fetchContentLocation(location);
}
