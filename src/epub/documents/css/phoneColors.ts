const question = /\(\s*prefers-color-scheme\s*(?::\s*([\w-]+)\s*)?\)/gi;

/**
 * Answers the questions for the phone's colours in a list of media. Editions of classics turn their title pictures white on
 * dark phones, but what counts is the page that the app shows: a light one, or one whose palette expects colours of the day.
 */
export function answerColorQuestions(media: string, answer: "light" | "dark" = "light"): string {
	// Screens have no grid of letters: the one is true of all of them, the other of none.
	return media.replace(question, (_question, color: string = answer) =>
		color.toLowerCase() === answer ? "(grid: 0)" : "(grid)",
	);
}

/** Whether styles for these media are for dark phones alone. */
export function isForDarkPhones(media: string): boolean {
	return media
		.split(",")
		.every((query) => /prefers-color-scheme\s*:\s*dark\b/i.test(query) && !/\b(?:not|or)\b/i.test(query));
}
