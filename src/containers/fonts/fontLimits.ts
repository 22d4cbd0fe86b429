export const fontLimits = {
	/** Of one letter's outline. Fonts that look scratched have up to 3,000. */
	pointsOfLetter: 4000,
	/** More than nearly all letters have, even those of fonts that look worn. */
	pointsOfHeavyLetter: 1000,
	/** Of one font. A Chinese text can have all of them on a page. */
	heavyLetters: 500,
} as const;
