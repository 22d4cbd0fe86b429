import { localNameOf } from "../../../core/dom/documentMembers.ts";
import { mergeOptions, type OptionsPatch } from "../../../core/options/mergeOptions.ts";
import { ContentPositionTimelineUnit } from "../../../core/readingsystem/viewEnumerations.ts";
import { isWhitespace } from "../../../core/text/whitespace.ts";
import { getMediaWeight, type MediaWeights } from "../estimation/countVisibleCharacters.ts";

export const EpubContentPositionTimelineWhitespaceBehavior = {
	/** A run of white space is one character. */
	COLLAPSE: "COLLAPSE",
	PRESERVE: "PRESERVE",
	IGNORE: "IGNORE",
} as const;
export type EpubContentPositionTimelineWhitespaceBehavior =
	(typeof EpubContentPositionTimelineWhitespaceBehavior)[keyof typeof EpubContentPositionTimelineWhitespaceBehavior];

export interface CharacterCounterOptions extends MediaWeights {
	readonly whitespaceBehaviour: EpubContentPositionTimelineWhitespaceBehavior;
}

/** Where counting stands after a piece of a document. */
export interface CountingState {
	/** The last code unit begins a unit. */
	unitStarted: boolean;
	/** The last code unit or block boundary ends the unit before it. */
	unitEnded: boolean;
	/** A unit may still go on. */
	inRun: boolean;
	afterWhitespace: boolean;
}

/** Says what counts as one unit of a document's content. */
export interface EpubUnitCounter {
	createCountingState(): CountingState;
	getElementWeight(element: Element, state: CountingState): number;
	getUnit(): ContentPositionTimelineUnit;
	/** False when the last unit of a document, now at its end, turns out to be none. */
	keepsLastUnit(state: CountingState): boolean;
	/** Units don't reach from one block of text into the next. */
	markBlockBoundary(state: CountingState): void;
	/** Takes a UTF-16 code unit. */
	processCharacter(codeUnit: number, state: CountingState): void;
}

const characterDefaults: CharacterCounterOptions = {
	imageElementWeight: 50,
	videoElementWeight: 50,
	audioElementWeight: 50,
	iframeElementWeight: 50,
	whitespaceBehaviour: EpubContentPositionTimelineWhitespaceBehavior.COLLAPSE,
};

const wordDefaults: MediaWeights = {
	imageElementWeight: 10,
	videoElementWeight: 10,
	audioElementWeight: 10,
	iframeElementWeight: 10,
};

abstract class UnitCounter<Options extends MediaWeights> implements EpubUnitCounter {
	protected readonly options: Options;

	constructor(options: Options) {
		this.options = options;
	}

	abstract getUnit(): ContentPositionTimelineUnit;
	abstract processCharacter(codeUnit: number, state: CountingState): void;

	createCountingState(): CountingState {
		return { unitStarted: false, unitEnded: false, inRun: false, afterWhitespace: true };
	}

	getElementWeight(element: Element, _state: CountingState): number {
		const name = localNameOf(element);
		// The image in it counts.
		return name === "picture" ? 0 : getMediaWeight(name, this.options);
	}

	keepsLastUnit(_state: CountingState): boolean {
		return true;
	}

	markBlockBoundary(state: CountingState): void {
		state.unitEnded = true;
		state.unitStarted = false;
		state.inRun = false;
	}
}

/** Counts surrogate pairs once. */
export class EpubCharacterCounter extends UnitCounter<CharacterCounterOptions> {
	readonly #preservesWhitespace: boolean;
	readonly #collapsesWhitespace: boolean;

	constructor(options?: OptionsPatch<CharacterCounterOptions> | null) {
		super(mergeOptions(options, characterDefaults));
		const { whitespaceBehaviour } = this.options;
		this.#preservesWhitespace = whitespaceBehaviour === "PRESERVE";
		this.#collapsesWhitespace = whitespaceBehaviour === "COLLAPSE";
	}

	getUnit(): ContentPositionTimelineUnit {
		return ContentPositionTimelineUnit.CHARACTERS;
	}

	override getElementWeight(element: Element, state: CountingState): number {
		const weight = super.getElementWeight(element, state);
		if (weight > 0) {
			state.afterWhitespace = false;
		}
		return weight;
	}

	/** Collapsed white space at the very end can't be seen. */
	override keepsLastUnit({ afterWhitespace }: CountingState): boolean {
		return !this.#collapsesWhitespace || !afterWhitespace;
	}

	processCharacter(codeUnit: number, state: CountingState): void {
		if (!this.#preservesWhitespace && isWhitespace(codeUnit)) {
			state.unitEnded = state.inRun;
			state.unitStarted = this.#collapsesWhitespace && !state.afterWhitespace;
			state.inRun = state.unitStarted;
			state.afterWhitespace = true;
		} else {
			const isSecondHalf = codeUnit >= 0xdc00 && codeUnit <= 0xdfff;
			state.unitEnded = state.inRun && !isSecondHalf;
			state.unitStarted = !isSecondHalf;
			state.inRun = true;
			state.afterWhitespace = false;
		}
	}
}

/** Counts what stands between white space. */
export class EpubWordCounter extends UnitCounter<MediaWeights> {
	constructor(options?: OptionsPatch<MediaWeights> | null) {
		super(mergeOptions(options, wordDefaults));
	}

	getUnit(): ContentPositionTimelineUnit {
		return ContentPositionTimelineUnit.WORDS;
	}

	processCharacter(codeUnit: number, state: CountingState): void {
		const isSpace = isWhitespace(codeUnit);
		state.unitStarted = !state.inRun && !isSpace;
		state.unitEnded = state.inRun && isSpace;
		state.inRun = !isSpace;
	}
}
