import type { IResourceMetadata, IResourceRequestOptions } from "../../../core/io/resource.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";
import { OpenTypeFontCheck } from "./OpenTypeFontCheck.ts";

/** Books write many names for the formats, old and new. */
const checkedType = /^(?:font|application)\/.*(?:otf|ttf|sfnt|(?:open|true)type)$/i;

/** The resources of a publication, without its broken fonts. */
export class FontCheckingResourceProvider extends CheckingResourceProvider {
	/** Also whatever is asked for as a font: browsers read it as one. */
	protected override isChecked({ mediaType }: IResourceMetadata, options?: IResourceRequestOptions): boolean {
		return checkedType.test(mediaType ?? "") || !!options?.accept?.some((type) => type.startsWith("font/"));
	}

	protected override check(bytes: Uint8Array, metadata: IResourceMetadata): Uint8Array {
		const name = metadata.pathRelativeToBaseUrl ?? metadata.url;
		const check = new OpenTypeFontCheck(bytes, name);
		if (check.isRecognised && !check.isValid) {
			const type = EpubFormatAdapterErrorType.INVALID_OPENTYPE_FONT;
			throw new EpubFormatAdapterError(type, `Skipping font: ${name}`);
		}
		return bytes;
	}
}
