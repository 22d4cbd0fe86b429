import { isHeavyFontFile } from "../../../containers/fonts/isHeavyFontFile.ts";
import { startWoff2Worker } from "../../../containers/fonts/woff2/isHeavyWoff2.ts";
import type {
	IResourceMetadata,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../../core/io/resource.ts";
import type { URL } from "../../../core/url/URL.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";
import { OpenTypeFontCheck } from "./OpenTypeFontCheck.ts";

/** Books write many names for the formats, old and new. */
const checkedType = /^(?:font|application)\/.*(?:otf|ttf|sfnt|woff2?|(?:open|true)type)$/i;
const packedType = /woff2/i;
/** What a first page needs is hardly ever more, and it would wait for the others. */
const mostReadAhead = 10;
/** In bytes, of all of them. One of unknown size takes all. */
const longestReadAhead = 500_000;

/** The resources of a publication, without its broken fonts and those that take seconds to draw. */
export class FontCheckingResourceProvider extends CheckingResourceProvider {
	/** By URL, until they are asked for. */
	readonly #readAhead = new Map<string, Promise<IResourceResponse>>();

	override fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		const known = this.#readAhead.get(String(url));
		this.#readAhead.delete(String(url));
		return known ?? super.fetch(url, options);
	}

	/** It takes long to look into fonts packed as WOFF2, so that can be done while the first chapter is prepared. */
	readPackedFonts(): void {
		const fonts = this.getResourceManifest()?.filter(({ mediaType }) => packedType.test(mediaType ?? ""));
		let room = longestReadAhead;
		for (const { url } of fonts?.slice(0, mostReadAhead) ?? []) {
			const size = this.getDivisibleSize(url) ?? longestReadAhead;
			if (size <= room) {
				room -= size;
				startWoff2Worker();
				const response = super.fetch(url, { accept: ["font/*"] });
				// Whoever needs it asks again.
				response.catch(() => this.#readAhead.delete(url));
				this.#readAhead.set(url, response);
			}
		}
	}

	/** Also whatever is asked for as a font: browsers read it as one. */
	protected override isChecked({ mediaType }: IResourceMetadata, options?: IResourceRequestOptions): boolean {
		return checkedType.test(mediaType ?? "") || !!options?.accept?.some((type) => type.startsWith("font/"));
	}

	protected override async check(bytes: Uint8Array, metadata: IResourceMetadata): Promise<Uint8Array> {
		const name = metadata.pathRelativeToBaseUrl ?? metadata.url;
		const check = new OpenTypeFontCheck(bytes, name);
		if (check.isRecognised && !check.isValid) {
			const type = EpubFormatAdapterErrorType.INVALID_OPENTYPE_FONT;
			throw new EpubFormatAdapterError(type, `Skipping font: ${name}`);
		}
		if (await isHeavyFontFile(bytes)) {
			const type = EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT;
			throw new EpubFormatAdapterError(type, `Skipping font that takes too long to draw: ${name}`);
		}
		return bytes;
	}
}
