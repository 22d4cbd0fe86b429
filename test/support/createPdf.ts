export interface PdfText {
	text: string;
	x: number;
	y: number;
	size?: number;
	/** Counterclockwise, in degrees. */
	angle?: number;
}

export interface PdfLink {
	rect: readonly [number, number, number, number];
	/** A destination's name, the index of a page, or a web address. */
	target: string | number;
}

export interface PdfPageParts {
	/** 600 by 800 by default. */
	box?: readonly [number, number, number, number];
	rotate?: 0 | 90 | 180 | 270;
	texts?: readonly PdfText[];
	links?: readonly PdfLink[];
	/** What a reader typed onto the page: each text at its own height. */
	notes?: readonly { text: string; y: number }[];
}

export interface PdfOutlineParts {
	title: string;
	/** As for links. */
	target: string | number;
	children?: readonly PdfOutlineParts[];
}

export interface PdfParts {
	pages: readonly PdfPageParts[];
	outline?: readonly PdfOutlineParts[];
	/** Names with the indexes of their pages. */
	destinations?: Readonly<Record<string, number>>;
	/** Further entries of the catalog. */
	catalog?: string;
	/** Of the document's information. */
	title?: string;
	/**
	 * The letters a to z are said to be Hebrew ones, whatever they look like. "L" is one sign for the Arabic letters "لا",
	 * "V" a vowel sign.
	 */
	isHebrew?: boolean;
	/** No password opens the file then. */
	isLocked?: boolean;
	/** All pages have the same white picture below their texts. */
	hasSharedPicture?: boolean;
	/**
	 * Entries of a soft mask, through which all pages get a black square of 300 points in their lower left corner. In it the
	 * mask has a grey strip of 100 points at the left, and a white one beside that.
	 */
	mask?: string;
}

/** Writes a plain PDF whose texts are in one of the fonts that every reader brings. */
export function createPdf(parts: PdfParts): Uint8Array {
	const objects: string[] = [];
	const add = (content: string): string => `${objects.push(content)} 0 R`;
	const reserve = (): number => objects.push("");
	const stream = (content: string): string =>
		`<< /Length ${content.length} >>\nstream\n${content}\nendstream`;

	const catalog = reserve();
	const pageTree = reserve();
	const hebrew =
		"begincmap 1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <61> <7a> <05d0> endbfrange " +
		"2 beginbfchar <4c> <06440627> <56> <064b> endbfchar endcmap";
	const unicode = parts.isHebrew ? `/ToUnicode ${add(stream(hebrew))}` : "";
	const font = add(`<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica ${unicode} >>`);
	const picture =
		"/Type /XObject /Subtype /Image /Width 600 /Height 800 /ColorSpace /DeviceGray /BitsPerComponent 1 /Decode [1 0]";
	const pictures = parts.hasSharedPicture
		? `/XObject << /P1 ${add(`<< ${picture} /Length 60000 >>\nstream\n${"\0".repeat(60000)}\nendstream`)} >>`
		: "";
	const strips = "0.5 g 0 0 100 300 re f 1 g 100 0 100 300 re f";
	const form = `/Type /XObject /Subtype /Form /BBox [0 0 200 300] /Group << /S /Transparency /CS /DeviceGray >>`;
	const group = parts.mask ? add(`<< ${form} /Length ${strips.length} >>\nstream\n${strips}\nendstream`) : "";
	const masks = group ? `/ExtGState << /M1 << /SMask << /Type /Mask /G ${group} ${parts.mask} >> >> >>` : "";
	const pages = parts.pages.map(() => reserve());
	const explicit = (index: number) => `[${pages[index]} 0 R /Fit]`;
	const action = (target: string | number): string =>
		typeof target === "number"
			? `/Dest ${explicit(target)}`
			: /^[a-z]+:/.test(target)
				? `/A << /S /URI /URI (${target}) >>`
				: `/Dest (${target})`;

	parts.pages.forEach(({ box = [0, 0, 600, 800], rotate = 0, texts = [], links = [], notes = [] }, index) => {
		const content = texts.map(({ text, x, y, size = 20, angle = 0 }) => {
			const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
			return `BT /F1 ${size} Tf ${[cos, sin, -sin, cos].map((n) => n.toFixed(4)).join(" ")} ${x} ${y} Tm (${text}) Tj ET`;
		});
		if (pictures) {
			content.unshift("q 600 0 0 800 0 0 cm /P1 Do Q");
		}
		if (masks) {
			content.unshift("q /M1 gs 0 0 300 300 re f Q");
		}
		const annotations = links.map(({ rect, target }) =>
			add(`<< /Type /Annot /Subtype /Link /Border [0 0 0] /Rect [${rect.join(" ")}] ${action(target)} >>`),
		);
		for (const { text, y } of notes) {
			// While a font of its own is loaded, its drawing stands still.
			const ownFont = add("<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>");
			const drawing = `BT /F1 24 Tf 0 10 Td (${text}) Tj ET`;
			const form = `/Type /XObject /Subtype /Form /BBox [0 0 200 40] /Resources << /Font << /F1 ${ownFont} >> >>`;
			const appearance = add(`<< ${form} /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`);
			const note = `/Rect [300 ${y} 500 ${y + 40}] /Contents (${text}) /DA (/Helv 24 Tf 0 g)`;
			annotations.push(add(`<< /Type /Annot /Subtype /FreeText /F 4 ${note} /AP << /N ${appearance} >> >>`));
		}
		objects[(pages[index] ?? 0) - 1] =
			`<< /Type /Page /Parent ${pageTree} 0 R /MediaBox [${box.join(" ")}] /Rotate ${rotate} ` +
			`/Resources << /Font << /F1 ${font} >> ${pictures} ${masks} >> /Contents ${add(stream(content.join("\n")))} ` +
			`/Annots [${annotations.join(" ")}] >>`;
	});
	objects[pageTree - 1] =
		`<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((page) => `${page} 0 R`).join(" ")}] >>`;

	const addOutline = (entries: readonly PdfOutlineParts[], parent: number): string => {
		const ids = entries.map(() => reserve());
		entries.forEach(({ title, target, children = [] }, index) => {
			const id = ids[index] ?? 0;
			const siblings = [
				index > 0 ? `/Prev ${ids[index - 1]} 0 R` : "",
				index < ids.length - 1 ? `/Next ${ids[index + 1]} 0 R` : "",
			];
			const nested = children.length > 0 ? addOutline(children, id) : "";
			objects[id - 1] =
				`<< /Title (${title}) /Parent ${parent} 0 R ${action(target)} ${siblings.join(" ")} ${nested} >>`;
		});
		return `/First ${ids[0]} 0 R /Last ${ids[ids.length - 1]} 0 R /Count ${ids.length}`;
	};
	let outline = "";
	if (parts.outline) {
		const root = reserve();
		objects[root - 1] = `<< /Type /Outlines ${addOutline(parts.outline, root)} >>`;
		outline = `/Outlines ${root} 0 R`;
	}
	const names = Object.entries(parts.destinations ?? {})
		.sort(([a], [b]) => (a < b ? -1 : 1))
		.map(([name, index]) => `(${name}) ${explicit(index)}`);
	objects[catalog - 1] =
		`<< /Type /Catalog /Pages ${pageTree} 0 R ${outline} ` +
		`/Names << /Dests << /Names [${names.join(" ")}] >> >> ${parts.catalog ?? ""} >>`;
	const information = add(`<< /Title (${parts.title ?? ""}) >>`);
	const key = `<${"00".repeat(32)}>`;
	const lock = `/Encrypt << /Filter /Standard /V 1 /R 2 /O ${key} /U ${key} /P -4 >> /ID [${key} ${key}]`;

	let file = "%PDF-1.7\n";
	const offsets = objects.map((content, index) => {
		const offset = file.length;
		file += `${index + 1} 0 obj\n${content}\nendobj\n`;
		return `${String(offset).padStart(10, "0")} 00000 n \n`;
	});
	const tableOffset = file.length;
	file +=
		`xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join("")}` +
		`trailer\n<< /Size ${objects.length + 1} /Root ${catalog} 0 R /Info ${information} ${parts.isLocked ? lock : ""} >>\n` +
		`startxref\n${tableOffset}\n%%EOF\n`;
	return new TextEncoder().encode(file);
}
