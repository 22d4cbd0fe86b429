/**
 * What a chapter may cost. Books come from strangers, and a browser that lays out or draws too much at once answers
 * nobody meanwhile. All limits lie far above what books hold that were made to be read.
 */
export const chapterLimits = {
	/** In drawings. Groups can copy groups, so that a line of text draws a million shapes; 5,000 take a third of a second. */
	copiesOfGroups: 5000,
	/** Each needs a `use` of its own. Formulas draw every letter so, in long chapters many thousand. */
	copiesOfShapes: 20_000,
	/** Clips, masks and markers, which can refer to others as well. */
	paintedThroughReferences: 50_000,
	/** Browsers follow copies of copies, and we count them, by calls within calls. */
	depthOfCopies: 1000,
	/** Browsers keep a record for each column, and with joined borders for each column in each row. */
	columns: 1000,
	/** That cells cover in rows below their own. Browsers enter each cell in all of them. */
	coveredPlaces: 20_000,
	/**
	 * By the selectors of all rules: `h1 ~ p` compares each paragraph with all siblings before it, in up to 25
	 * nanoseconds each.
	 */
	comparedElements: 40_000_000,
	/** Of rules inside a rule. Each level can repeat the selectors around it, so they multiply. */
	depthOfRules: 3,
	/** Elements without content. They take no height, so all would belong to one page. */
	emptyInARow: 1000,
	/** Audio and video, a millisecond each. */
	players: 500,
	/** Up to 20 milliseconds each. */
	frames: 50,
	/** Accents and vowel signs on one letter. */
	marksInARow: 500,
} as const;
