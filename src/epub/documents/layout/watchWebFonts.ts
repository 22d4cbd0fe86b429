import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";

const sampleSize = "16px";

/** Resolves when the families are loaded or have failed, at the latest after the time-out. */
export async function watchWebFonts(
	fonts: FontFaceSet | null,
	familyNames: readonly string[],
	timeout: number,
): Promise<void> {
	const loads = fonts
		? Promise.allSettled(familyNames.map((name) => fonts.load(`${sampleSize} ${JSON.stringify(name)}`)))
		: new Promise(() => {});
	await waitAtMost(timeout, loads);
}
