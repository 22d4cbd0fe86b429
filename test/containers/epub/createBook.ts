/*
 * Puts a whole EPUB container together from a few markup fragments and opens it without any
 * archive. `createBook` wraps the fragments with `writePackage`, refers to the result through
 * `writeContainer` and serves both from a recording provider, which it returns beside the
 * container and the publication.
 */
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import { RecordingResourceProvider } from "./RecordingResourceProvider.ts";

/**
 * Fragments enter the XML unescaped, so a test can write attributes, elements or deliberate
 * mistakes. What is left out becomes empty, and the version `3.0`.
 */
export interface BookParts {
	version?: string;
	packageAttributes?: string;
	metadata?: string;
	manifest?: string;
	spineAttributes?: string;
	spine?: string;
	/** Further files, or other ones in place of those that every book has. Undefined removes a file. */
	files?: Record<string, string | Uint8Array | undefined>;
}

/**
 * The id must stay equal to the `unique-identifier` written by `writePackage`.
 */
const identifier = `<dc:identifier id="uid"> urn:x
	1 </dc:identifier>`;

export function writePackage(parts: BookParts): string {
	return `<package xmlns="http://www.idpf.org/2007/opf" version="${parts.version ?? "3.0"}"
		unique-identifier="uid" ${parts.packageAttributes ?? ""}>
		<metadata xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:opf="http://www.idpf.org/2007/opf"
			>${identifier}${parts.metadata ?? ""}</metadata>
		<manifest>${parts.manifest ?? ""}</manifest>
		<spine ${parts.spineAttributes ?? ""}>${parts.spine ?? ""}</spine>
	</package>`;
}

export function writeContainer(...paths: string[]): string {
	const rootfiles = paths.map(
		(path) => `<rootfile full-path="${path}" media-type="application/oebps-package+xml"/>`,
	);
	// The PDF is listed in each container, so the package has to be picked by its media type.
	return `<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles>${rootfiles.join("")}
		<rootfile full-path="other.pdf" media-type="application/pdf"/></rootfiles></container>`;
}

/** Opens a book that stands in "OEBPS/content.opf" of a container in memory. */
export async function createBook(parts: BookParts, onDestroy: (() => void) | null = null) {
	const files = {
		mimetype: "application/epub+zip",
		"META-INF/container.xml": writeContainer("OEBPS/content.opf"),
		"OEBPS/content.opf": writePackage(parts),
		...parts.files,
	};
	// Spreading keeps keys whose value is undefined, so they are dropped here; otherwise a removed
	// file would still have an entry.
	const present = Object.entries(files).flatMap(([path, file]) => (file === undefined ? [] : [[path, file]]));
	const backing = new RecordingResourceProvider(Object.fromEntries(present));
	const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(
		backing,
		"0123456789abcdef0123456789abcdef01234567",
		null,
		onDestroy,
	);
	const publication = container.getDefaultPublication();
	if (!publication) {
		throw new Error("no publication");
	}
	return { backing, container, publication };
}
