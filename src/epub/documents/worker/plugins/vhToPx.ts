import { editComponents, writeNumber } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

/** A scrolled document's frame grows with its content, which must not grow with the frame in turn. */
export const vhToPx: StylesheetPlugin<"vhToPx"> = (styles, { pageHeight }) => {
	styles.editValues(({ value }) =>
		/\d[sld]?vh/i.test(value)
			? editComponents(value, (component) =>
					component.kind === "dimension" && /^[sld]?vh$/i.test(component.unit)
						? `${writeNumber((component.value * pageHeight) / 100)}px`
						: null,
				)
			: value,
	);
};
