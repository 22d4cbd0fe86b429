/*
 * Reads steps, offsets and their bracketed assertions from a token reader into syntax tree nodes.
 * parseStep and parseOffset are the ways in; both look at the next token and return null when it
 * starts nothing they know. An assertion is a single token whose content is read through an inner
 * reader from `enter`. Malformed input is reported on the reader instead of thrown, and what could
 * be read is kept where it still makes sense. Since the functions consume tokens as they go, the
 * order of their calls is the grammar.
 */
import type { EpubCfiTokenReader } from "./EpubCfiTokenReader.ts";
import {
	type EpubCfiOffsetNode,
	EpubCfiParserErrorType,
	type EpubCfiStepNode,
	type IEpubCfiCharacterOffsetNode,
	type IEpubCfiElementStepNode,
	type IEpubCfiGenericAssertionNode,
	type IEpubCfiParameterNode,
	type IEpubCfiSpatialOffsetNode,
} from "./syntaxTree.ts";

/** Reads a step with its assertion, if one comes next. */
export function parseStep(tokens: EpubCfiTokenReader): EpubCfiStepNode | null {
	const token = tokens.takeIf("STEP");
	if (!token) {
		return null;
	}
	const { value: stepValue, srcOffset } = token;
	// The parity decides: 4 leads to an element, 3 to the text between elements. Only an element's
	// assertion can hold an id.
	return stepValue % 2 === 0
		? { type: "STEP_ELEMENT", srcOffset, stepValue, assertion: parseElementAssertion(tokens) }
		: { type: "STEP_TEXT", srcOffset, stepValue, assertion: parseGenericAssertion(tokens) };
}

/** Reads the offset at the end of a path, if one comes next. */
export function parseOffset(tokens: EpubCfiTokenReader): EpubCfiOffsetNode | null {
	// Only peeks, so that the chosen function can take the sign itself and use its place as
	// `srcOffset`.
	switch (tokens.peek()?.type) {
		case "COLON":
			return parseCharacterOffset(tokens);
		case "AT":
			return parseSpatialOffset(tokens);
		case "TILDE":
			return parseTemporalOffset(tokens);
		default:
			return null;
	}
}

function parseElementAssertion(tokens: EpubCfiTokenReader): IEpubCfiElementStepNode["assertion"] {
	const token = tokens.takeIf("ASSERTION");
	if (!token) {
		return null;
	}
	const { srcOffset } = token;
	const inner = tokens.enter(token);
	// A leading value is the id: [chap01;s=b] gives the id chap01 and the parameter s, while
	// [;s=b] gives a generic assertion.
	const id = inner.takeIf("VALUE");
	const parameters = parseParameters(inner);
	if (id) {
		return { type: "ASSERTION_XML_ID", srcOffset, xmlId: id.text, parameters };
	}
	if (parameters.length === 0) {
		tokens.report(EpubCfiParserErrorType.INVALID_ASSERTION, token);
	}
	return { type: "ASSERTION_GENERIC", srcOffset, parameters };
}

function parseGenericAssertion(tokens: EpubCfiTokenReader): IEpubCfiGenericAssertionNode | null {
	const token = tokens.takeIf("ASSERTION");
	if (!token) {
		return null;
	}
	// No value is taken first, so a leading one, as in [abc], is reported by parseParameters as a
	// malformed parameter and the assertion is dropped as empty.
	const parameters = parseParameters(tokens.enter(token));
	if (parameters.length === 0) {
		tokens.report(EpubCfiParserErrorType.INVALID_ASSERTION, token);
		return null;
	}
	return { type: "ASSERTION_GENERIC", srcOffset: token.srcOffset, parameters };
}

/** Reads the rest of an assertion. Malformed parameters are reported and left out. */
function parseParameters(tokens: EpubCfiTokenReader): IEpubCfiParameterNode[] {
	const errorType = EpubCfiParserErrorType.INVALID_PARAMETER;
	const parameters: IEpubCfiParameterNode[] = [];
	// Each round takes a token, so the loop ends on broken input too. After a malformed parameter,
	// stray tokens are reported and skipped until the next semicolon.
	for (let token = tokens.take(); token; token = tokens.take()) {
		if (token.type !== "SEMICOLON") {
			tokens.report(errorType, token);
			continue;
		}
		const name = tokens.expect("VALUE", errorType);
		if (name?.hasSpace) {
			tokens.report(errorType, name);
			continue;
		}
		// Stops at the first missing part, so a parameter without a name, "=" or value never
		// reaches the list.
		const value = name && tokens.expect("EQUALS", errorType) && tokens.expect("VALUE", errorType);
		if (value) {
			const values = [value.text, ...parseFurtherValues(tokens)];
			parameters.push({ type: "PARAMETER", srcOffset: token.srcOffset, name: name.text, values });
		}
	}
	return parameters;
}

function parseFurtherValues(tokens: EpubCfiTokenReader): string[] {
	const values: string[] = [];
	// The semicolon is only peeked at, since parseParameters needs it to begin the next parameter.
	// From ;s=a,b,c this returns b and c; a comma without a value behind it is reported.
	for (let next = tokens.peek(); next && next.type !== "SEMICOLON"; next = tokens.peek()) {
		tokens.take();
		const value = next.type === "COMMA" ? tokens.takeIf("VALUE") : null;
		if (value) {
			values.push(value.text);
		} else {
			tokens.report(EpubCfiParserErrorType.INVALID_PARAMETER, next);
		}
	}
	return values;
}

function parseCharacterOffset(tokens: EpubCfiTokenReader): IEpubCfiCharacterOffsetNode | null {
	const srcOffset = tokens.take()?.srcOffset;
	// Without a number there is no offset, and a following assertion is not read here.
	const number = tokens.expect("NUMBER", EpubCfiParserErrorType.INVALID_CHARACTER_OFFSET);
	return (
		number && {
			type: "OFFSET_CHARACTER",
			srcOffset,
			characterOffset: number.value,
			assertion: parseTextAssertion(tokens),
		}
	);
}

function parseTextAssertion(tokens: EpubCfiTokenReader): IEpubCfiCharacterOffsetNode["assertion"] {
	const token = tokens.takeIf("ASSERTION");
	if (!token) {
		return null;
	}
	const { srcOffset } = token;
	const inner = tokens.enter(token);
	// Either side may be missing: [ab] sets only the text before, [,cd] only the text after. Once
	// there is a comma, a value is expected behind it.
	const textBefore = inner.takeIf("VALUE")?.text ?? null;
	const textAfter = inner.takeIf("COMMA")
		? (inner.expect("VALUE", EpubCfiParserErrorType.INVALID_ASSERTION)?.text ?? null)
		: null;
	const parameters = parseParameters(inner);
	if (textBefore !== null || textAfter !== null) {
		return { type: "ASSERTION_TEXT_LOCATION", srcOffset, textBefore, textAfter, parameters };
	}
	// Neither text was found, so the parameters alone must carry the assertion.
	if (parameters.length === 0) {
		tokens.report(EpubCfiParserErrorType.INVALID_ASSERTION, token);
		return null;
	}
	return { type: "ASSERTION_GENERIC", srcOffset, parameters };
}

function parseSpatialOffset(tokens: EpubCfiTokenReader): IEpubCfiSpatialOffsetNode | null {
	const srcOffset = tokens.take()?.srcOffset;
	const x = parseCoordinate(tokens);
	if (x === null || !tokens.expect("COLON", EpubCfiParserErrorType.INVALID_SPATIAL_OFFSET)) {
		return null;
	}
	const y = parseCoordinate(tokens);
	return y === null
		? null
		: { type: "OFFSET_SPATIAL", srcOffset, x, y, assertion: parseGenericAssertion(tokens) };
}

function parseCoordinate(tokens: EpubCfiTokenReader): number | null {
	const number = tokens.expect("NUMBER", EpubCfiParserErrorType.INVALID_SPATIAL_OFFSET);
	if (!number) {
		return null;
	}
	// Too large a value is reported but still used: 150 becomes 100.
	if (number.value > 100) {
		tokens.report(EpubCfiParserErrorType.INVALID_SPATIAL_OFFSET_VALUE, number);
	}
	return Math.min(number.value, 100);
}

function parseTemporalOffset(tokens: EpubCfiTokenReader): EpubCfiOffsetNode | null {
	const srcOffset = tokens.take()?.srcOffset;
	const number = tokens.expect("NUMBER", EpubCfiParserErrorType.INVALID_TEMPORAL_OFFSET);
	if (!number) {
		return null;
	}
	const point = tokens.peek()?.type === "AT" ? parseSpatialOffset(tokens) : null;
	// A point that fails to parse leaves the moment in place with x and y null. In ~12@50:75[;s=a]
	// the point has already read the assertion, so another is looked for only if it brought none.
	return {
		type: "OFFSET_TEMPORAL",
		srcOffset,
		seconds: number.value,
		x: point?.x ?? null,
		y: point?.y ?? null,
		assertion: point?.assertion ?? parseGenericAssertion(tokens),
	};
}
