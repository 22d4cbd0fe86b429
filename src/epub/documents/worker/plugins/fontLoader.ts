import type { CssDeclaration, CssDescriptorRule } from "../cssRules.ts";
import { emptyUrl, parseWords, splitList, writeUrl } from "../cssValues.ts";
import type { DocumentResources } from "../DocumentResources.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { readFontSet, toDeclarations } from "./fontSet.ts";

// Formats from before the common ones, listed by many books and read by no web view.
const oldFormat = /\.(?:eot|svg)(?:[?#]|$)|format\(\s*["']?(?:embedded-opentype|svg)/i;

/** The reader's own rule writes open quotes onto pages that begin within them, which have text anyway. */
const textlessContent =
	/^\s*(?:none|normal|""|''|var\(--lumestra-open-quotes, none\))(?:\s*!important)?\s*$/i;

/** Loads the fonts of the book, adds those of the host, and says which families there are. */
export const fontLoader: StylesheetPlugin<"fontLoader"> = async (styles, options, resources) => {
	const faces: { rule: CssDescriptorRule; baseUrl: string }[] = [];
	styles.forEachRule((rule, { baseUrl }) => {
		if (rule.kind === "descriptors" && rule.name === "font-face") {
			faces.push({ rule, baseUrl });
		}
	});
	const areFontsNeeded = !options.isTextless || writesText(styles);
	await Promise.all(
		faces.map(async ({ rule, baseUrl }) => {
			const source = areFontsNeeded
				? await loadSource(rule.declarations, baseUrl, options.inline, resources)
				: null;
			// Without a source the rule would hide a font of that name on the device.
			rule.declarations = source ? [...rule.declarations.filter(({ name }) => name !== "src"), source] : [];
		}),
	);
	const fontSet = readFontSet(options.fontSet);
	const hostFaces = fontSet.fontFaces.map(
		(declarations): CssDescriptorRule => ({
			kind: "descriptors",
			name: "font-face",
			prelude: "",
			declarations,
		}),
	);
	const defaults = [...toDeclarations({ fontFamily: options.defaultFontFamily }), ...fontSet.defaults];
	styles.before.rules.push(...hostFaces, {
		kind: "style",
		selector: ":where(:root)",
		declarations: defaults,
	});
	for (const rule of fontSet.rules) {
		const declarations = rule.declarations.map((declaration) => ({ ...declaration, important: true }));
		styles.after.rules.push({ ...rule, declarations });
	}
	const families = [...faces.map(({ rule }) => rule), ...hostFaces].map(getFamilyName).filter(Boolean);
	return { fontFamilyNames: [...new Set(families)] };
};

/** Whether the styles add text of their own. */
function writesText(styles: DocumentStyles): boolean {
	let isFound = false;
	styles.forEachBlock(({ declarations }) => {
		isFound ||= declarations.some(({ name, value }) => name === "content" && !textlessContent.test(value));
	});
	return isFound;
}

/** The fonts on the device that the face names, and the first file that can be had: browsers use only one. */
async function loadSource(
	declarations: readonly CssDeclaration[],
	baseUrl: string,
	inline: boolean,
	resources: DocumentResources,
): Promise<CssDeclaration | null> {
	const loaded: string[] = [];
	// Of several lists the last one counts; those before it were written for old browsers.
	const lists = declarations.filter(({ name }) => name === "src").reverse();
	for (const source of lists.flatMap(({ value }) => splitList(value))) {
		const url = parseWords(source).find((word) => word.kind === "url");
		if (url?.kind !== "url") {
			loaded.push(source);
		} else if (!oldFormat.test(source)) {
			const loadedUrl = await loadFont(url.value, baseUrl, inline, resources);
			if (loadedUrl) {
				loaded.push(writeUrl(loadedUrl) + source.slice(url.end));
				break;
			}
		}
	}
	return loaded.length > 0 ? { name: "src", value: loaded.join(", "), important: false } : null;
}

async function loadFont(
	url: string,
	baseUrl: string,
	inline: boolean,
	resources: DocumentResources,
): Promise<string | null> {
	if (/^\s*data:/i.test(url)) {
		return writeUrl(url) === emptyUrl ? null : url;
	}
	const resource = await resources.resolveUrl(url, baseUrl);
	// Remote fonts that are not allowed were dropped before.
	return resource?.accepted ? resources.fetchFontUrl(resource.url, inline) : (resource?.url ?? null);
}

function getFamilyName({ declarations }: CssDescriptorRule): string {
	const family = declarations.find(({ name }) => name === "font-family");
	return parseWords(family?.value ?? "")
		.map((word) => (word.kind === "ident" || word.kind === "string" ? word.value : ""))
		.join(" ");
}
