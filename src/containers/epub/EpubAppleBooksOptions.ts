/*
 * Reads a display options document into one object per platform element, each holding its option
 * values as text. The constructors do the reading; afterwards the getters look values up and tell
 * a missing option from one that is off. A root element of another name leaves the list empty, so
 * that asking for a platform yields null rather than an error.
 */
import { PublicationOrientation } from "../../core/publication/enumerations.ts";

export const EpubAppleBooksOptionsPlatformType = {
	ALL: "ALL",
	IPHONE: "IPHONE",
	IPAD: "IPAD",
} as const;
export type EpubAppleBooksOptionsPlatformType =
	(typeof EpubAppleBooksOptionsPlatformType)[keyof typeof EpubAppleBooksOptionsPlatformType];

/** The display options that older fixed-layout books carry in a file of their own. */
export class EpubAppleBooksOptions {
	readonly #platforms: EpubAppleBooksDisplayOptions[] = [];

	constructor(document: Document) {
		const root = document.documentElement;
		if (root.localName === "display_options") {
			this.#platforms = getChildren(root, "platform").map(
				(element) => new EpubAppleBooksDisplayOptions(element),
			);
		}
	}

	getOptionsForPlatform(type: EpubAppleBooksOptionsPlatformType): EpubAppleBooksDisplayOptions | null {
		// The first of several equal types wins, and there is no fallback: if the file has only a
		// platform `*`, asking for `IPHONE` gives null, and the caller has to ask for `ALL`
		// itself.
		return this.#platforms.find((options) => options.getPlatformType() === type) ?? null;
	}
}

/** The options for one platform; null where the file doesn't say. */
export class EpubAppleBooksDisplayOptions {
	readonly #platformType: EpubAppleBooksOptionsPlatformType;
	readonly #values = new Map<string, string>();
	#orientationLock: PublicationOrientation | null = null;

	constructor(element: Element) {
		this.#platformType = readPlatformType(element.getAttribute("name"));
		for (const option of getChildren(element, "option")) {
			const name = option.getAttribute("name") ?? "";
			const value = readValue(option);
			this.#values.set(name, value);
			if (name === "orientation-lock") {
				// A value that names no orientation leaves an earlier one in place:
				// `landscape-only` followed by `none` stays landscape.
				this.#orientationLock = readOrientation(value) ?? this.#orientationLock;
			}
		}
	}

	getPlatformType(): EpubAppleBooksOptionsPlatformType {
		return this.#platformType;
	}

	isFixedLayout(): boolean | null {
		return this.#isTrue("fixed-layout");
	}

	/** For embedders. */
	isInteractive(): boolean | null {
		return this.#isTrue("interactive");
	}

	/** For embedders. */
	shouldOpenToSpread(): boolean | null {
		return this.#isTrue("open-to-spread");
	}

	/** For embedders. */
	hasCustomFonts(): boolean | null {
		return this.#isTrue("specified-fonts");
	}

	getOrientationLock(): PublicationOrientation | null {
		return this.#orientationLock;
	}

	#isTrue(name: string): boolean | null {
		const value = this.#values.get(name);
		// Null for an option that isn't there, true for exactly `true`, and false for other text,
		// `TRUE` and `yes` included.
		return value === undefined ? null : value === "true";
	}
}

function getChildren(element: Element, localName: string): Element[] {
	return Array.from(element.children).filter((child) => child.localName === localName);
}

function readValue({ firstChild }: Element): string {
	// Node type 3 is text. Only the first child counts, so an option that starts with a comment or
	// an element reads as empty.
	return firstChild?.nodeType === 3 ? (firstChild.nodeValue ?? "").trim() : "";
}

function readPlatformType(name: string | null): EpubAppleBooksOptionsPlatformType {
	switch (name) {
		case "iphone":
			return EpubAppleBooksOptionsPlatformType.IPHONE;
		case "ipad":
			return EpubAppleBooksOptionsPlatformType.IPAD;
		default:
			// A missing name and an unknown one also end here, not just `*`.
			return EpubAppleBooksOptionsPlatformType.ALL;
	}
}

function readOrientation(value: string): PublicationOrientation | null {
	switch (value) {
		case "landscape-only":
			return PublicationOrientation.LANDSCAPE;
		case "portrait-only":
			return PublicationOrientation.PORTRAIT;
		default:
			return null;
	}
}
