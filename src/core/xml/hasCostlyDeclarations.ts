/** Browsers go through all namespaces that hold in a place for each element there, in a fifth of a microsecond. */
const mostLookUps = 2_000_000;
/** In characters, by entities, and by attributes that all elements of a name get. */
const mostAdded = 1_000_000;
const shortestElement = 4;
/** Each can name the next one. */
const deepestEntity = 1000;
/** Attributes cost that much less than what entities add. */
const costOfAttributes = 1 / 20;

/** A tag without its end, which a value may hold as well, or a comment. */
const tagOrComment =
	/<(?:!--.*?(?:-->|$)|!\[CDATA\[.*?(?:\]\]>|$)|[^"'<>]*(?:(?:"[^"<]*"|'[^'<]*')[^"'<>]*)*)/sy;
const entity = /<!ENTITY\s+([^\s%"']+)\s+(?:"([^"]*)"|'([^']*)')/g;
const entityReference = /&(?:#0*38;|#x0*26;)*([^\s&#;]+);/gi;
const attributeList = /<!ATTLIST(?:[^"'>]+|"[^"]*"|'[^']*')*/g;

/** Whether a few lines of an XML document make browsers work for seconds at each of its elements. */
export function hasCostlyDeclarations(markup: string): boolean {
	const added = /<!(?:ENTITY|ATTLIST)/.test(markup) ? countAdded(markup) : 0;
	const namespaces = markup.split("xmlns").length - 1;
	const lookUpsInAdded = (namespaces * added) / shortestElement;
	const mayBeCostly = (namespaces * markup.length) / shortestElement > mostLookUps;
	return (
		added > mostAdded || lookUpsInAdded + (mayBeCostly ? countNamespaceLookUps(markup) : 0) > mostLookUps
	);
}

function countAdded(markup: string): number {
	const values = new Map<string, string>();
	for (const [, name = "", value = "", otherValue = ""] of markup.matchAll(entity)) {
		// Only one of those with the same name counts, but not always the same one.
		values.set(name, (values.get(name) ?? "") + value + otherValue);
	}
	const lengths = new Map<string, number>();
	const measure = (text: string, depth = 0): number => {
		if (depth > deepestEntity) {
			return Number.POSITIVE_INFINITY;
		}
		let length = text.length;
		for (const [, name = ""] of text.matchAll(entityReference)) {
			const value = values.get(name);
			if (value !== undefined && !lengths.has(name)) {
				// No entity may hold itself.
				lengths.set(name, Number.POSITIVE_INFINITY);
				lengths.set(name, measure(value, depth + 1));
			}
			length += lengths.get(name) ?? 0;
		}
		return length;
	};
	const attributes = measure((markup.match(attributeList) ?? []).join(""));
	return measure(markup) - markup.length + attributes * markup.split("<").length * costOfAttributes;
}

/** Makes no texts of its own on the way, since books of mathematics are looked through as well. */
function countNamespaceLookUps(markup: string): number {
	let lookUps = 0;
	let inPlace = 0;
	/** How many hold around each of the elements that are open. */
	const around: number[] = [];
	let namespace = markup.indexOf("xmlns");
	let start = markup.indexOf("<");
	while (start >= 0) {
		tagOrComment.lastIndex = start;
		tagOrComment.test(markup);
		const end = tagOrComment.lastIndex;
		const kind = markup.charAt(start + 1);
		if (kind === "/") {
			inPlace = around.pop() ?? 0;
		} else if (kind !== "!" && kind !== "?") {
			const outside = inPlace;
			while (namespace >= 0 && namespace < end) {
				inPlace++;
				namespace = markup.indexOf("xmlns", namespace + 1);
			}
			lookUps += inPlace;
			if (markup.charAt(end - 1) === "/") {
				inPlace = outside;
			} else {
				around.push(outside);
			}
		}
		start = markup.indexOf("<", end);
	}
	return lookUps;
}
