import { clamp } from "../../core/util/clamp.ts";

interface InsertedOrDeleted {
	readonly kind: "A" | "D";
	readonly position: number;
	readonly length: number;
}

interface Replaced {
	readonly kind: "R";
	readonly position: number;
	readonly oldLength: number;
	readonly newLength: number;
}

/** Positions and lengths are UTF-16 code units; a position counts in the text just before the edit. */
type TextEdit = InsertedOrDeleted | Replaced;

/** The edits that turned one text into another, for mapping positions between the two. */
export class TextEditSourceMap {
	readonly #edits: readonly TextEdit[];

	constructor(edits: readonly TextEdit[]) {
		this.#edits = edits;
	}

	/** Reads what `toSourceMapText` wrote. Malformed items are left out. */
	static parse(text: string): TextEditSourceMap {
		return new TextEditSourceMap(text.split(",").flatMap((item) => parseEdit(item) ?? []));
	}

	/** The place in the source text of a position in the edited one. */
	mapToSource(position: number): number {
		let mapped = position;
		for (let index = this.#edits.length - 1; index >= 0; index--) {
			const edit = this.#edits[index];
			if (edit) {
				mapped = undoEdit(edit, mapped);
			}
		}
		return mapped;
	}

	/** The place in the edited text of a position in the source; what was deleted lies where it was cut out. */
	mapFromSource(position: number): number {
		return this.#edits.reduce(applyEdit, position);
	}
}

/** A text under edit that remembers what was done to it. */
export class TextEditMap {
	#text: string;
	readonly #edits: TextEdit[] = [];

	constructor(text: string) {
		this.#text = text;
	}

	get length(): number {
		return this.#text.length;
	}

	append(text: string): void {
		this.#edits.push({ kind: "A", position: this.#text.length, length: text.length });
		this.#text += text;
	}

	/** Takes ranges in the order of the text, which don't overlap. */
	remove(ranges: readonly { readonly start: number; readonly end: number }[]): void {
		let kept = "";
		let keptFrom = 0;
		for (const { start, end } of ranges) {
			kept += this.#text.slice(keptFrom, start);
			keptFrom = end;
		}
		this.#text = kept + this.#text.slice(keptFrom);
		// From the last one, so that the places of the others stay what they are.
		for (const { start, end } of [...ranges].reverse()) {
			this.#delete(start, end - start);
		}
	}

	/** For embedders. */
	slice(start: number, end: number): void {
		const { length } = this.#text;
		const from = clamp(start, 0, length);
		const to = clamp(end, from, length);
		this.#delete(0, from);
		this.#delete(to - from, length - to);
		this.#text = this.#text.slice(from, to);
	}

	trimStart(): void {
		const trimmed = this.#text.trimStart();
		this.#delete(0, this.#text.length - trimmed.length);
		this.#text = trimmed;
	}

	trimEnd(): void {
		const trimmed = this.#text.trimEnd();
		this.#delete(trimmed.length, this.#text.length - trimmed.length);
		this.#text = trimmed;
	}

	/** Makes every run of white space one blank. */
	collapseWhitespace(): void {
		let removed = 0;
		this.#text = this.#text.replace(/\s+/g, (run, offset: number) => {
			if (run !== " ") {
				this.#edits.push({ kind: "R", position: offset - removed, oldLength: run.length, newLength: 1 });
				removed += run.length - 1;
			}
			return " ";
		});
	}

	/** Such as "D0:2,R5:3:1"; hosts keep it with the segments of a read-aloud timeline. */
	toSourceMapText(): string {
		return this.#edits.map(formatEdit).join(",");
	}

	toString(): string {
		return this.#text;
	}

	#delete(position: number, length: number): void {
		if (length > 0) {
			this.#edits.push({ kind: "D", position, length });
		}
	}
}

function formatEdit(edit: TextEdit): string {
	return edit.kind === "R"
		? `R${edit.position}:${edit.oldLength}:${edit.newLength}`
		: `${edit.kind}${edit.position}:${edit.length}`;
}

const shortestItem = 4;

function parseEdit(item: string): TextEdit | null {
	if (item.length < shortestItem) {
		return null;
	}
	const kind = item.charAt(0);
	const numbers = item
		.slice(1)
		.split(":")
		.map((part) => (part === "" ? Number.NaN : Math.trunc(Number(part))));
	if (!numbers.every((number) => number >= 0 && Number.isFinite(number))) {
		return null;
	}
	const [position = 0, first = 0, second = 0] = numbers;
	if ((kind === "A" || kind === "D") && numbers.length === 2) {
		return { kind, position, length: first };
	}
	if (kind === "R" && numbers.length === 3) {
		return { kind, position, oldLength: first, newLength: second };
	}
	return null;
}

/** Maps a position behind one edit to the one before it. */
function undoEdit(edit: TextEdit, position: number): number {
	const [oldLength, newLength] = getLengths(edit);
	return mapAcross(position, edit.position, newLength, oldLength);
}

function applyEdit(position: number, edit: TextEdit): number {
	const [oldLength, newLength] = getLengths(edit);
	return mapAcross(position, edit.position, oldLength, newLength);
}

/** How long the edited stretch was before and is now. */
function getLengths(edit: TextEdit): [oldLength: number, newLength: number] {
	switch (edit.kind) {
		case "A":
			return [0, edit.length];
		case "D":
			return [edit.length, 0];
		case "R":
			return [edit.oldLength, edit.newLength];
	}
}

/** Where a position goes when a stretch of the text changes its length; from inside, to the stretch's start. */
function mapAcross(position: number, start: number, length: number, newLength: number): number {
	if (position >= start + length) {
		return position + newLength - length;
	}
	return Math.min(position, start);
}
