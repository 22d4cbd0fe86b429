import { BomAwareTextDecoder } from "../../../core/io/BomAwareTextDecoder.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceMetadata, IResourceRequestOptions } from "../../../core/io/resource.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { answerColorQuestions } from "../css/phoneColors.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";

const oldDeclaration = /^<\?xml[^>]+encoding\s*=\s*["'](iso-8859-\d+|windows-125\d)[^>]*>/i;
/** Not the letters that a drawing shows: it may be about styles. */
const tagOrStyles = /<style\b.*?(?:<\/style|$)|<[^<>]*/gis;

/** The resources of a publication, with drawings that all browsers can read. */
export class DrawingCheckingResourceProvider extends CheckingResourceProvider {
	/** Relative to the base URL. Made for the first URL that the browser could load by itself. */
	#drawingPaths: ReadonlySet<string | undefined> | null = null;

	/** A drawing that the browser loads by itself keeps its old encoding, and nobody counts its tags. */
	override isUrlSupportedByBrowser(url: URL | string, options?: IResourceRequestOptions): boolean {
		return super.isUrlSupportedByBrowser(url, options) && !this.#isDrawing(url);
	}

	protected override isChecked({ mediaType }: IResourceMetadata): boolean {
		return mediaType === MediaType.IMAGE_SVG;
	}

	protected override check(bytes: Uint8Array, metadata: IResourceMetadata): Uint8Array {
		const text = BomAwareTextDecoder.getInstance().decode(bytes);
		metadata.tags = text.split("<").length - 1;
		const decoded = decodeOldEncoding(bytes, text);
		if (decoded === null && !text.includes("color-scheme")) {
			return bytes;
		}
		return new TextEncoder().encode((decoded ?? text).replace(tagOrStyles, answerForLightPhone));
	}

	#isDrawing(url: URL | string): boolean {
		const baseUrl = this.getBaseUrl();
		const resolved = baseUrl && URLUtils.resolveOrNull(url, baseUrl);
		const path = resolved && URLUtils.getSubpath(resolved, baseUrl);
		this.#drawingPaths ??= new Set(
			this.getResourceManifest()
				?.filter((metadata) => this.isChecked(metadata))
				.map(({ pathRelativeToBaseUrl }) => pathRelativeToBaseUrl),
		);
		return typeof path === "string" && (/\.svg$/i.test(path) || this.#drawingPaths.has(path));
	}
}

/** Drawing programs write both colours into their files, and the browser would choose by the phone. */
function answerForLightPhone(markup: string): string {
	return answerColorQuestions(markup).replace(
		/(color-scheme\s*:\s*)(?:light\s+dark|dark\s+light)\b/gi,
		"$1light",
	);
}

/** Some browsers read all drawings as UTF-8, and show nothing of others. */
function decodeOldEncoding(bytes: Uint8Array, text: string): string | null {
	const [declaration = "", encoding] = oldDeclaration.exec(text) ?? [];
	return encoding ? new TextDecoder(encoding).decode(bytes).slice(declaration.length) : null;
}
