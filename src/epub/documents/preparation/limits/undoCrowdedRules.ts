import {
	childElementCountOf,
	findAllInDocument,
	isElement,
	localNameOf,
	nextElementSiblingOf,
	parentOf,
	previousElementSiblingOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { isInline } from "../../dom/inlineElements.ts";
import type { CssWorkerJob } from "../../stylesheets/CssWorkerJob.ts";
import type { CrowdedKind, CrowdedRule, CrowdedStyles } from "../../stylesheets/stylesheetPluginTypes.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { findBySelector } from "./findBySelector.ts";

const turned = "bdi, bdo, [dir]";
const cells = "td, th";
/** Drawing programs write for each element that it hides nothing. */
const veils = '[opacity]:not([opacity="0"], [opacity="1"], [opacity^="1.0"])';
/** Elements that quote by a style of the book are shown all at once, and phrases bit by bit. */
const costOfQuotingBlock = 2;
/** In a line with thousands of others. */
const costOfPlacedPhrase = 2;
const fewAround = 5;
/** In a style attribute it would win over what hides the far parts of a long chapter. */
const insistentDisplay = /(\bdisplay:[^;]*) !important/g;

/** Those inside others are single ones. */
const plainQuotes = `:where(q)::before { content: "\u201c" } :where(q)::after { content: "\u201d" }
:where(q q)::before { content: "\u2018" } :where(q q)::after { content: "\u2019" }`;

interface Crowd {
	most: number;
	/** Chapters with fewer elements needn't be searched. The same as `most`, unless one can count for several. */
	leastElements?: number;
	/** Without it each element counts for one. */
	count?(elements: readonly Element[]): number;
	/** What browsers do without a rule of the book. */
	usual?: Omit<CrowdedRule, "kind">;
	/** Whether the element isn't one of them in any case. */
	spares?(element: Element): boolean;
}

const crowds: Readonly<Record<CrowdedKind, Crowd>> = {
	animation: { most: chapterLimits.animatedElements },
	float: { most: chapterLimits.floats },
	closed: {
		most: chapterLimits.closedBlocks,
		usual: { query: "table", plainCss: "table { display: block !important }" },
	},
	cell: {
		most: chapterLimits.columns,
		count: countInOneRow,
		usual: { query: cells, plainCss: `${cells} { display: block !important }` },
	},
	shadow: { most: chapterLimits.shadowedPhrases },
	quote: {
		most: chapterLimits.quotes,
		leastElements: chapterLimits.quotes / costOfQuotingBlock,
		count: countQuotes,
		usual: {
			query: "q",
			// Rules of the book count more.
			plainCss: plainQuotes,
		},
	},
	direction: {
		most: chapterLimits.directionsInBlock,
		count: countInOneBlock,
		usual: { query: turned, plainCss: `${turned} { unicode-bidi: normal !important }` },
	},
	inline: {
		most: chapterLimits.blocksInLine,
		count: (elements) => countInOneBlock(elements, new Set(elements)),
		// Phrases stand in lines anyway.
		spares: isInline,
	},
	space: {
		most: chapterLimits.planesInSpace,
		count: countPlanes,
	},
	veil: {
		most: chapterLimits.nestedVeils,
		count: (elements) => findNested(elements).length,
		usual: { query: veils, plainCss: `${veils} { opacity: 1 !important }` },
	},
	layer: { most: chapterLimits.layersOfPage },
	placed: {
		most: chapterLimits.placedElements,
		// Fixed pages place each of their letters.
		leastElements: chapterLimits.elementsOnFixedPage,
		count: (elements) => Math.max(elements.length, countInOneBlock(elements) * costOfPlacedPhrase),
	},
	tall: { most: chapterLimits.tallBoxes },
	bracket: { most: chapterLimits.longPartsOfFormulas },
	scroller: {
		most: chapterLimits.scrollers,
		usual: { query: "hr", plainCss: "hr { overflow: visible !important }" },
	},
	insistent: { most: chapterLimits.insistentDisplays },
	// Behind `scroller`, which sets the same property: the last style counts.
	scrollbar: { most: chapterLimits.scrollbars },
	clipped: { most: chapterLimits.clippedElements },
	phrase: { most: chapterLimits.lettersInPhrases, leastElements: 0, count: countLetters },
};

/**
 * Undoes the style attributes that hold for too many elements, and answers the styles that the chapter needs in place of
 * rules that do so, or would take too long to tell.
 */
export function undoCrowdedRules(
	document: Document,
	{ rules, attributes }: CrowdedStyles,
	declarationLists: string[],
	job: Pick<CssWorkerJob, "getDeclarationElement">,
): string {
	const { length } = findAllInDocument(document, "*");
	const plainCss: string[] = [];
	for (const [kind, crowd] of Object.entries(crowds)) {
		const { most, leastElements = most, count = countEach, usual, spares } = crowd;
		if (length <= leastElements) {
			continue;
		}
		const found = [...(usual ? [usual] : []), ...rules.filter((rule) => rule.kind === kind)];
		const isMeant = (element: Element | null) => element !== null && !spares?.(element);
		const styled = attributes
			.filter((attribute) => attribute.kind === kind)
			.flatMap(({ indexes, plainStyle }) => indexes.map((index) => ({ index, plainStyle })))
			.filter(({ index }) => isMeant(job.getDeclarationElement(index)));
		const countFound = () => {
			const elements = [
				...found.flatMap(({ query }) => findBySelector(document, query)).filter(isMeant),
				...styled.flatMap(({ index }) => job.getDeclarationElement(index) ?? []),
			];
			// Many rules of a book can hold for the same elements.
			return count([...new Set(elements)]);
		};
		if (length * found.length > chapterLimits.comparedElements || countFound() > most) {
			plainCss.push(...found.map((rule) => rule.plainCss));
			for (const { index, plainStyle } of styled) {
				declarationLists[index] = `${declarationLists[index]};${plainStyle}`.replace(insistentDisplay, "$1");
			}
		}
	}
	return plainCss.join("\n");
}

function countEach({ length }: readonly Element[]): number {
	return length;
}

/** Browsers compare those in one space only. Hundreds of cards with two sides each are less work than one large space. */
function countPlanes(elements: readonly Element[]): number {
	const found = new Set<Node | null>(elements);
	const counts = new Map<Node, number>();
	for (const element of elements) {
		let space: Node = element;
		for (let outer = parentOf(space); outer && found.has(outer); outer = parentOf(outer)) {
			space = outer;
		}
		counts.set(space, (counts.get(space) ?? 0) + childElementCountOf(element));
	}
	return Math.sqrt(Array.from(counts.values()).reduce((sum, count) => sum + count ** 2, 0));
}

function countQuotes(elements: readonly Element[]): number {
	return elements.reduce((sum, element) => sum + (localNameOf(element) === "q" ? 1 : costOfQuotingBlock), 0);
}

/** Up to the first that are too many: where elements hold each other, their texts are endless. */
function countLetters(elements: readonly Element[]): number {
	let letters = 0;
	for (const element of elements) {
		letters += textContentOf(element)?.length ?? 0;
		if (letters > chapterLimits.lettersInPhrases) {
			break;
		}
	}
	return letters;
}

/** Those inside more than a few others. */
export function findNested(elements: readonly Element[]): Element[] {
	const found = new Set<Node>(elements);
	return elements.filter((element) => {
		let around = 0;
		for (let outer = parentOf(element); outer && around <= fewAround; outer = parentOf(outer)) {
			around += found.has(outer) ? 1 : 0;
		}
		return around > fewAround;
	});
}

/** The most of them side by side. */
function countInOneRow(elements: readonly Element[]): number {
	const found = new Set<Element | null>(elements);
	let most = 0;
	for (const element of elements) {
		if (!found.has(previousElementSiblingOf(element))) {
			let count = 0;
			for (let next: Element | null = element; next && found.has(next); next = nextElementSiblingOf(next)) {
				count++;
			}
			most = Math.max(most, count);
		}
	}
	return most;
}

/** The most of them in the same one. */
function countInOneBlock(elements: readonly Element[], inLine?: ReadonlySet<Element>): number {
	const counts = new Map<Node | null, number>();
	let most = 0;
	for (const element of elements) {
		let block: Node | null = element;
		while (isElement(block) && (isInline(block) || inLine?.has(block))) {
			block = parentOf(block);
		}
		const count = (counts.get(block) ?? 0) + 1;
		counts.set(block, count);
		most = Math.max(most, count);
	}
	return most;
}
