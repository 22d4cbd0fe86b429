import { type Length, LengthUnit } from "../../core/util/LengthUtils.ts";
import { createRendererName } from "../rendererOptions.ts";

export interface ISingleDocumentScrollRendererOptions {
	/** Height at the bottom of the view where nobody is expected to read. */
	readingAreaOffsetBottom: Length;
	/** The same at the top. */
	readingAreaOffsetTop: Length;
	ignoreAspectRatio: boolean;
	/** Of the column, relative to the view's width. */
	maxWidth: Length;
	name: string;
	pageBackgroundColor: string;
}

export function createDefaultScrollRendererOptions(): ISingleDocumentScrollRendererOptions {
	return {
		readingAreaOffsetBottom: { value: 20, unit: LengthUnit.PERCENT },
		readingAreaOffsetTop: { value: 10, unit: LengthUnit.PERCENT },
		ignoreAspectRatio: false,
		maxWidth: { value: 100, unit: LengthUnit.PERCENT },
		name: createRendererName(),
		pageBackgroundColor: "#ffffff",
	};
}
