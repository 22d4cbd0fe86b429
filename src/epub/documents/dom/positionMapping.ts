import { type DomMutationRecord, DomMutationType, type DomPosition } from "../../contracts.ts";
import { type DomPoint, domPositionFromPoint } from "./domPositions.ts";

interface MutablePosition {
	path: number[];
	offset: number;
}

/**
 * From the document as the publication has it to the changed one. Between two pieces of a text, a position belongs to the
 * earlier one unless it leans to what follows.
 */
export function mapDomPositionForward(
	position: DomPosition,
	records: readonly DomMutationRecord[],
	leansForward = false,
): DomPosition {
	const mapped = copyOf(position);
	for (const record of records) {
		if (record.type === DomMutationType.PAGE_START) {
			subtractPageStart(mapped, record);
		} else if (record.type !== DomMutationType.PAGE_END && lieUnder(mapped, record)) {
			applyChange(mapped, record, leansForward);
		}
	}
	return mapped;
}

/** From a changed document to the one that the publication has. */
export function mapDomPositionBackward(
	position: DomPosition,
	records: readonly DomMutationRecord[],
): DomPosition {
	const mapped = copyOf(position);
	for (let index = records.length - 1; index >= 0; index--) {
		const record = records[index];
		if (record?.type === DomMutationType.PAGE_START) {
			addPageStart(mapped, record);
		} else if (record && record.type !== DomMutationType.PAGE_END && lieUnder(mapped, record)) {
			undoChange(mapped, record);
		}
	}
	return mapped;
}

/** Where a point of a changed document lies in the one that the publication has; null outside its content root. */
export function toSourcePosition(
	{ node, offset }: DomPoint,
	records: readonly DomMutationRecord[],
): DomPosition | null {
	const position = domPositionFromPoint(node, offset);
	return position && mapDomPositionBackward(position, records);
}

function copyOf({ path, offset }: DomPosition): MutablePosition {
	return { path: [...path], offset };
}

function lieUnder(position: MutablePosition, { path }: DomMutationRecord): boolean {
	return path.length <= position.path.length && path.every((index, level) => index === position.path[level]);
}

/** The position's index among the children of the changed node's parent. */
function indexAt({ path, offset }: MutablePosition, level: number): number {
	return path[level] ?? offset;
}

function moveBy(position: MutablePosition, level: number, distance: number): void {
	if (level < position.path.length) {
		position.path[level] = indexAt(position, level) + distance;
	} else {
		position.offset += distance;
	}
}

function moveTo(position: MutablePosition, path: readonly number[], offset: number): void {
	position.path = [...path];
	position.offset = offset;
}

function applyChange(position: MutablePosition, record: DomMutationRecord, leansForward: boolean): void {
	const { path, offset: changed } = record;
	const level = path.length;
	const isInside = level < position.path.length;
	const index = indexAt(position, level);
	switch (record.type) {
		case DomMutationType.INSERT:
			if (index >= changed) {
				moveBy(position, level, 1);
			}
			break;
		case DomMutationType.REMOVE:
			if (record.mergedLength !== undefined) {
				joinTexts(position, record, record.mergedLength);
			} else if (index > changed) {
				moveBy(position, level, -1);
			} else if (isInside && index === changed) {
				moveTo(position, path, changed);
			}
			break;
		case DomMutationType.REPLACE:
			if (isInside && index === changed) {
				moveTo(position, path, changed);
			}
			break;
		case DomMutationType.WRAP:
			wrapNodes(position, record, record.wrappedNodes ?? 0);
			break;
		default:
			splitText(position, record, record.pieceLengths ?? [], leansForward);
	}
}

function undoChange(position: MutablePosition, record: DomMutationRecord): void {
	const { path, offset: changed } = record;
	const level = path.length;
	const isInside = level < position.path.length;
	const index = indexAt(position, level);
	switch (record.type) {
		case DomMutationType.INSERT:
			if (index > changed) {
				moveBy(position, level, -1);
			} else if (isInside && index === changed) {
				moveTo(position, path, changed);
			}
			break;
		case DomMutationType.REMOVE:
			if (record.mergedLength !== undefined) {
				partTexts(position, record, record.mergedLength);
			} else if (index >= changed) {
				moveBy(position, level, 1);
			}
			break;
		case DomMutationType.REPLACE:
			if (isInside && index === changed) {
				moveTo(position, path, changed);
			}
			break;
		case DomMutationType.WRAP:
			unwrapNodes(position, record, record.wrappedNodes ?? 0);
			break;
		default:
			joinPieces(position, record, record.pieceLengths ?? []);
	}
}

/** The text at the record's offset now stands at the start of the one that followed it. */
function joinTexts(position: MutablePosition, { path, offset }: DomMutationRecord, length: number): void {
	const level = path.length;
	const index = indexAt(position, level);
	if (index <= offset) {
		return;
	}
	if (index > offset + 1) {
		moveBy(position, level, -1);
	} else if (level < position.path.length) {
		moveTo(position, [...path, offset], position.offset + length);
	} else {
		// Between the two texts.
		moveTo(position, [...path, offset], length);
	}
}

function partTexts(position: MutablePosition, { path, offset }: DomMutationRecord, length: number): void {
	const level = path.length;
	const index = indexAt(position, level);
	if (index > offset) {
		moveBy(position, level, 1);
	} else if (index === offset && level < position.path.length && position.offset >= length) {
		moveTo(position, [...path, offset + 1], position.offset - length);
	}
}

/** The nodes from the record's offset on stand in an element of their own. */
function wrapNodes(position: MutablePosition, { path, offset }: DomMutationRecord, count: number): void {
	const level = path.length;
	const index = indexAt(position, level);
	if (index >= offset + count) {
		moveBy(position, level, 1 - count);
	} else if (index >= offset) {
		moveBy(position, level, -offset);
		position.path.splice(level, 0, offset);
	}
}

function unwrapNodes(position: MutablePosition, { path, offset }: DomMutationRecord, count: number): void {
	const level = path.length;
	const index = indexAt(position, level);
	if (index > offset) {
		moveBy(position, level, count - 1);
	} else if (index === offset && level < position.path.length) {
		position.path.splice(level, 1);
		moveBy(position, level, offset);
	}
}

/** Each piece of the text at the record's offset got an element of its own. */
function splitText(
	position: MutablePosition,
	{ path, offset }: DomMutationRecord,
	lengths: readonly number[],
	leansForward: boolean,
): void {
	const level = path.length;
	const index = indexAt(position, level);
	if (index > offset) {
		moveBy(position, level, lengths.length - 1);
		return;
	}
	if (index < offset) {
		return;
	}
	if (level === position.path.length) {
		moveTo(position, [...path, offset], 0);
		return;
	}
	let piece = 0;
	let start = 0;
	const lastEnd = leansForward ? position.offset : position.offset - 1;
	while (piece < lengths.length - 1 && start + (lengths[piece] ?? 0) <= lastEnd) {
		start += lengths[piece] ?? 0;
		piece++;
	}
	moveTo(position, [...path, offset + piece, 0], position.offset - start);
}

function joinPieces(
	position: MutablePosition,
	{ path, offset }: DomMutationRecord,
	lengths: readonly number[],
): void {
	const level = path.length;
	const index = indexAt(position, level);
	const piece = index - offset;
	if (piece >= lengths.length) {
		moveBy(position, level, 1 - lengths.length);
		return;
	}
	if (piece < 0 || (piece === 0 && level === position.path.length)) {
		return;
	}
	const start = sumOf(lengths.slice(0, piece));
	const text = [...path, offset];
	switch (position.path.length - level) {
		case 0:
			moveTo(position, text, start);
			break;
		case 1:
			// The container is the element of a piece.
			if (piece === 0 && position.offset === 0) {
				moveTo(position, path, offset);
			} else {
				moveTo(position, text, position.offset > 0 ? start + (lengths[piece] ?? 0) : start);
			}
			break;
		default:
			moveTo(position, text, start + position.offset);
	}
}

/**
 * What precedes a page was cut off, so the containers that the cut went through are now first children.
 * Negative numbers stand for positions on earlier pages.
 */
function subtractPageStart(position: MutablePosition, record: DomMutationRecord): void {
	const cut = [...record.path, record.offset];
	const common = Math.min(record.path.length, position.path.length);
	let level = 0;
	while (level < common && position.path[level] === cut[level]) {
		position.path[level] = 0;
		level++;
	}
	moveBy(position, level, -(cut[level] ?? 0));
}

function addPageStart(position: MutablePosition, record: DomMutationRecord): void {
	const cut = [...record.path, record.offset];
	let level = 0;
	// As long as it follows first children, the position lies in containers that were cut.
	while (level < record.path.length && level < position.path.length && position.path[level] === 0) {
		position.path[level] = cut[level] ?? 0;
		level++;
	}
	moveBy(position, level, cut[level] ?? 0);
}

function sumOf(numbers: readonly number[]): number {
	return numbers.reduce((sum, number) => sum + number, 0);
}
