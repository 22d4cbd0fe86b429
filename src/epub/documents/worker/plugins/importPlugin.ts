import type { CssGroupRule, CssRule, CssStatement } from "../cssRules.ts";
import { parseWords, writeUrl } from "../cssValues.ts";
import type { DocumentResources } from "../DocumentResources.ts";
import type { Stylesheet } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

// Each of a few stylesheets that import the next one twice would double the document's rules.
const maxImports = 200;

interface Import {
	href: string;
	/** What stands behind the URL. */
	conditions: string;
	/** The rules that the imported ones belong in, the outermost first. */
	groups: Omit<CssGroupRule, "kind" | "rules">[];
}

/** Puts the rules of imported stylesheets in place of the imports. */
export const importPlugin: StylesheetPlugin<"import"> = async (styles, _options, resources) => {
	const importer = new Importer(resources);
	await Promise.all(
		styles.stylesheets.map(async (stylesheet) => {
			stylesheet.rules = await importer.resolveImports(stylesheet, [stylesheet.baseUrl]);
		}),
	);
};

class Importer {
	readonly #resources: DocumentResources;
	#importsLeft = maxImports;

	constructor(resources: DocumentResources) {
		this.#resources = resources;
	}

	/** `chain` names the stylesheets that are being imported: none of them may import itself. */
	async resolveImports({ baseUrl, rules }: Stylesheet, chain: readonly string[]): Promise<CssRule[]> {
		const firstRule = rules.findIndex((rule) => !isStatement(rule, "import") && !isStatement(rule, "layer"));
		const lastImport = firstRule < 0 ? rules.length : firstRule;
		const resolved = await Promise.all(
			rules.map((rule, index) => {
				if (!isStatement(rule, "import")) {
					return [rule];
				}
				// Behind other rules imports have no effect.
				return index < lastImport ? this.#load(rule, baseUrl, chain) : [];
			}),
		);
		return sortStatements(resolved.flat());
	}

	async #load({ prelude }: CssStatement, baseUrl: string, chain: readonly string[]): Promise<CssRule[]> {
		const source = parseImport(prelude);
		const resource = source && (await this.#resources.resolveUrl(source.href, baseUrl));
		if (!source || !resource || chain.includes(resource.url) || this.#importsLeft <= 0) {
			return [];
		}
		this.#importsLeft--;
		if (!resource.accepted) {
			const remote = `${writeUrl(resource.url)} ${source.conditions}`.trim();
			return /^https?:/i.test(resource.url) ? [{ kind: "statement", name: "import", prelude: remote }] : [];
		}
		const fetched = await this.#resources.fetchStylesheet(resource.url);
		const stylesheet = { baseUrl: resource.url, rules: fetched ?? [] };
		const rules = await this.resolveImports(stylesheet, [...chain, resource.url]);
		// These have to stand in front of all rules of the importing stylesheet.
		const statements = rules
			.filter((rule): rule is CssStatement => isStatement(rule, "import") || isPrefixedNamespace(rule))
			.map((rule) => (rule.name === "import" ? addConditions(rule, source.conditions) : rule));
		const imported: CssRule = {
			kind: "imported",
			baseUrl: resource.url,
			rules: rules.filter((rule) => !isStatement(rule, "import") && !isStatement(rule, "namespace")),
		};
		const wrapped = source.groups.reduceRight<CssRule>(
			(inner, group) => ({ kind: "group", ...group, rules: [inner] }),
			imported,
		);
		return [...statements, wrapped];
	}
}

function parseImport(prelude: string): Import | null {
	const [source, ...words] = parseWords(prelude);
	if (source?.kind !== "url" && source?.kind !== "string") {
		return null;
	}
	const groups: Import["groups"] = [];
	let mediaStart = source.end;
	for (const word of words) {
		const isLayerWord = word.kind === "ident" && word.value.toLowerCase() === "layer";
		const isFunction = word.kind === "function-block" && (word.name === "layer" || word.name === "supports");
		if (!isLayerWord && !isFunction) {
			break;
		}
		const argument = isFunction ? prelude.slice(prelude.indexOf("(", word.start) + 1, word.end - 1) : "";
		groups.push(
			isFunction && word.name === "supports"
				? { name: "supports", prelude: `(${argument})` }
				: { name: "layer", prelude: argument },
		);
		mediaStart = word.end;
	}
	const media = prelude.slice(mediaStart).trim();
	return {
		href: source.value,
		conditions: prelude.slice(source.end).trim(),
		groups: media ? [{ name: "media", prelude: media }, ...groups] : groups,
	};
}

/** Imports stand first and namespaces second, or browsers ignore them. */
function sortStatements(rules: readonly CssRule[]): CssRule[] {
	const lastImport = rules.reduce((last, rule, index) => (isStatement(rule, "import") ? index : last), -1);
	const isFirst = (rule: CssRule, index: number) =>
		isStatement(rule, "import") || (index < lastImport && isStatement(rule, "layer"));
	return [
		...rules.filter(isFirst),
		...rules.filter((rule) => isStatement(rule, "namespace")),
		...rules.filter((rule, index) => !isFirst(rule, index) && !isStatement(rule, "namespace")),
	];
}

/** Conditions of both can't be joined in general; then the inner ones, which are the narrower, stay. */
function addConditions(rule: CssStatement, conditions: string): CssStatement {
	const hasConditions = parseWords(rule.prelude).length > 1;
	return hasConditions ? rule : { ...rule, prelude: `${rule.prelude} ${conditions}`.trim() };
}

function isStatement(rule: CssRule, name: string): rule is CssStatement {
	return rule.kind === "statement" && rule.name === name;
}

/** One without a prefix holds for its own stylesheet only. */
function isPrefixedNamespace(rule: CssRule): rule is CssStatement {
	return isStatement(rule, "namespace") && parseWords(rule.prelude)[0]?.kind === "ident";
}
