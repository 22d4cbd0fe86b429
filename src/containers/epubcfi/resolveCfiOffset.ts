/*
 * Finishes a resolved path by applying the offset its syntax tree ends with. For text targets this
 * moves the terminal place into a text node; for elements it records image, time or point data on
 * the path. The side bias is read from the assertions in either case.
 */
import { localNameOf } from "../../core/dom/documentMembers.ts";
import { EpubCfiIntendedTargetType } from "./EpubCfiResolvedLocalPath.ts";
import { type EpubCfiResolvedPath, EpubCfiSideBias } from "./EpubCfiResolvedPath.ts";
import { getTextRun } from "./resolveLocalPath.ts";
import type { EpubCfiOffsetNode } from "./syntaxTree.ts";

/** Applies the offset at the end of a path whose steps are walked. */
export function resolveCfiOffset(path: EpubCfiResolvedPath): void {
	const { offset } = path.ast;
	if (path.intendedTargetType === EpubCfiIntendedTargetType.TEXT) {
		if (offset?.type === "OFFSET_CHARACTER" && path.stepsResolved) {
			moveIntoText(path, offset.characterOffset);
		} else if (!offset?.assertion) {
			// Without a usable character offset the start of the text is taken. If the offset has
			// an assertion, the place stays where the steps left it.
			moveIntoText(path, 0);
		}
	} else if (offset && path.stepsResolved) {
		setElementOffsets(path, offset);
	}
	path.sideBias = getSideBias(path);
}

function moveIntoText(path: EpubCfiResolvedPath, characterOffset: number): void {
	const target = path.getTargetNode();
	const run = target ? getTextRun(target) : [];
	const place = path.getTerminalLocalPath();
	let rest = characterOffset;
	for (const text of run) {
		place.container = text;
		// Over "abc" and "de", offset 4 lands in "de" at 1, and 3 at its start, not at the end of
		// "abc". Offset 5 is the end of the run; 6 stops there too, but leaves a rest of 1 and is
		// out of bounds.
		if (rest < text.length) {
			place.offset = rest;
			return;
		}
		place.offset = text.length;
		rest -= text.length;
	}
	path.characterOffsetOutOfBounds = rest > 0;
}

function setElementOffsets(path: EpubCfiResolvedPath, offset: EpubCfiOffsetNode): void {
	if (offset.type === "OFFSET_CHARACTER") {
		const element = path.getTargetElement();
		if (element && localNameOf(element) === "img") {
			path.elementCharacterOffset = { characterOffset: offset.characterOffset };
		}
		return;
	}
	if (offset.type === "OFFSET_TEMPORAL") {
		path.temporalOffset = { seconds: offset.seconds };
	}
	const { x, y } = offset;
	if (typeof x === "number" && typeof y === "number") {
		path.spatialOffset = { x, y };
	}
}

function getSideBias(path: EpubCfiResolvedPath): EpubCfiSideBias | null {
	const steps = path.getTerminalLocalPath().ast?.steps ?? [];
	// The offset's assertion comes before that of the last step.
	const assertion = path.ast.offset?.assertion ?? steps[steps.length - 1]?.assertion;
	const side = assertion?.parameters.find(({ name, values }) => name === "s" && values.length > 0);
	if (!side) {
		return null;
	}
	return side.values[0] === "b" ? EpubCfiSideBias.BEFORE : EpubCfiSideBias.AFTER;
}
