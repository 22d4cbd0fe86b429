import type { CssDeclaration } from "../cssRules.ts";
import { editComponents } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const prefix = /^-(epub|webkit|moz|ms|o)-(?=[a-z])/;

/** Prefixed properties of EPUB whose standard form has another name. */
const epubNames = new Map([
	["text-combine", "text-combine-upright"],
	["text-combine-horizontal", "text-combine-upright"],
]);

/** Values of EPUB's properties whose standard form is another word. */
const epubValues = new Map([
	["text-combine-upright: horizontal", "all"],
	["text-orientation: sideways-right", "sideways"],
	["text-orientation: vertical-right", "mixed"],
	["text-orientation: rotate-right", "sideways"],
	["text-orientation: rotate-normal", "sideways"],
	["text-underline-position: alphabetic", "auto"],
]);

/** Adds the standard form of prefixed properties to blocks that lack it. */
export const vendorUnprefixer: StylesheetPlugin<"vendorUnprefixer"> = (styles) => {
	styles.forEachBlock((block) => {
		const names = new Set(block.declarations.map(({ name }) => name));
		const twins = new Map<string, { twin: CssDeclaration; behind: CssDeclaration; rank: number }>();
		for (const declaration of block.declarations) {
			const maker = prefix.exec(declaration.name)?.[1];
			const twin = maker && unprefix(declaration);
			// What web views knew by its prefix must go on to look the same, whatever was meant for others.
			const rank = maker === "epub" || maker === "webkit" ? 1 : 0;
			if (twin && !names.has(twin.name) && rank >= (twins.get(twin.name)?.rank ?? 0)) {
				twins.set(twin.name, { twin, behind: declaration, rank });
			}
		}
		if (twins.size > 0) {
			block.declarations = block.declarations.flatMap((declaration) => [
				declaration,
				...[...twins.values()].filter(({ behind }) => behind === declaration).map(({ twin }) => twin),
			]);
		}
	});
	styles.editValues(({ name, value }) =>
		name === "text-transform" ? value.replace(/-epub-fullwidth/i, "full-width") : value,
	);
};

function unprefix({ name: prefixed, value, important }: CssDeclaration): CssDeclaration {
	const bare = prefixed.replace(prefix, "");
	const name = epubNames.get(bare) ?? bare;
	const word = epubValues.get(`${name}: ${value.toLowerCase()}`);
	return { name, value: word ?? (/^transition/.test(name) ? unprefixWords(value) : value), important };
}

/** `-webkit-transition` names other properties by their prefixed names. */
function unprefixWords(value: string): string {
	return editComponents(value, (component) =>
		component.kind === "ident" && prefix.test(component.value) ? component.value.replace(prefix, "") : null,
	);
}
