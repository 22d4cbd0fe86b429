/*
 * Loads an XML file through a resource provider and turns it into a DOM document, trying once more
 * with repaired text when the first parse fails. The metadata of the response is returned too, and
 * gives the path that the parser is handed.
 */
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
} from "../../core/io/resource.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { restAfterLongWork } from "../../core/tasks/restAfterLongWork.ts";
import type { URL } from "../../core/url/URL.ts";
import { DomParser } from "../../core/xml/DomParser.ts";
import { repairXml } from "../../core/xml/repairXml.ts";

/** Fetches a file of the container and parses it as XML. */
export async function fetchXmlDocument(
	provider: IResourceProvider,
	url: URL | string,
	options?: IResourceRequestOptions,
): Promise<{ document: Document; metadata: IResourceMetadata }> {
	const response = await provider.fetch(url, options);
	const metadata = response.getMetadata();
	const path = metadata.pathRelativeToBaseUrl ?? metadata.url;
	const text = await response.asText();
	// Taken once the text is there, so that the wait for the file doesn't count as work.
	const start = performance.now();
	// Some books have a blank line before the XML declaration, which browsers refuse.
	const document = parse(text.trimStart(), path);
	await restAfterLongWork(start);
	return { document, metadata };
}

function parse(text: string, path: string): Document {
	const parser = new DomParser();
	try {
		return parser.parseXmlString(text, path);
	} catch (error) {
		try {
			const document = parser.parseXmlString(repairXml(text), path);
			// Here and below the first error is reported, because it speaks of the text before the
			// repair.
			Logger.logWarning(error);
			return document;
		} catch {
			throw error;
		}
	}
}
