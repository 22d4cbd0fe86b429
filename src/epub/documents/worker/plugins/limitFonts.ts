import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { editComponents, writeNumber } from "../cssValues.ts";
import type { DocumentStyles } from "../DocumentStyles.ts";
import { flatten } from "../nestedRules.ts";

/** What makes browsers look for another font. Families have a limit of their own. */
const fontProperty = /^(?:font(?!-family)|zoom$|(?:-webkit-)?text-size-adjust$)/;
const variable = /--[-\w\u0080-\uffff]+/g;
/** From one size to the next. Nobody sees the difference. */
const step = 1.02;

/** Rounds the sizes of letters in a chapter that has too many fonts, and drops what still makes too many. */
export function limitFonts(styles: DocumentStyles): void {
	const variables = findVariables(styles);
	const isForFont = ({ name }: CssDeclaration) => fontProperty.test(name) || variables.has(name);
	const known = new Set<string>();
	const isAdmitted = ({ name, value }: CssDeclaration) => {
		const font = `${name}:${value}`;
		if (known.size >= chapterLimits.fonts && !known.has(font)) {
			return false;
		}
		known.add(font);
		return true;
	};
	const areAdmitted = (declaration: CssDeclaration) =>
		flatten([declaration]).filter(isForFont).every(isAdmitted);

	let areFew = true;
	styles.forEachBlock(({ declarations }) => {
		areFew &&= declarations.every(areAdmitted);
	});
	if (areFew) {
		return;
	}
	known.clear();
	styles.forEachBlock((block) => {
		for (const declaration of block.declarations.filter(isForFont)) {
			declaration.value = roundSizes(declaration);
		}
		block.declarations = block.declarations.filter(areAdmitted);
	});
}

/** The custom properties that fonts are made of. */
function findVariables(styles: DocumentStyles): ReadonlySet<string> {
	const uses = new Map<string, Set<string>>();
	const found = new Set<string>();
	styles.forEachBlock(({ declarations }) => {
		for (const { name, value } of flatten(declarations)) {
			if (value.includes("--") && (name.startsWith("--") || fontProperty.test(name))) {
				for (const used of value.match(variable) ?? []) {
					if (name.startsWith("--")) {
						getOrCreate(uses, name, () => new Set()).add(used);
					} else {
						found.add(used);
					}
				}
			}
		}
	});
	// What is added on the way has its turn as well.
	for (const name of found) {
		for (const used of uses.get(name) ?? []) {
			found.add(used);
		}
	}
	return found;
}

function roundSizes({ name, value }: CssDeclaration): string {
	return editComponents(value, (component) => {
		const isSize =
			component.kind === "dimension" ||
			component.kind === "percentage" ||
			(component.kind === "number" && name === "zoom");
		return isSize && component.value > 0
			? writeNumber(step ** Math.round(Math.log(component.value) / Math.log(step))) + component.unit
			: null;
	});
}
