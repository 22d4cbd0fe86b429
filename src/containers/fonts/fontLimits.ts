export const fontLimits = {
	/** Of one letter's outline. Fonts that look scratched have up to 3,000. */
	pointsOfLetter: 4000,
	/**
	 * Of ornate letters, for each byte that describes them. Browsers draw them anew in each size. Fonts that look worn have one,
	 * and those that say the same for each letter have hundreds.
	 */
	pointsOfByte: 2,
} as const;
