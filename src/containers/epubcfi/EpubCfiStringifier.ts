/*
 * Writes a syntax tree back as CFI text, the reverse of parsing. Each level of the tree has its
 * own function, from the root through paths and steps down to assertions, and the pieces are
 * joined without separators because each brings its own leading sign. Free text passes through
 * `escapeText`, so it cannot be mistaken for syntax.
 */
import type {
	EpubCfiAssertionNode,
	EpubCfiOffsetNode,
	EpubCfiStepNode,
	IEpubCfiLocalPathNode,
	IEpubCfiParameterNode,
	IEpubCfiPathNode,
	IEpubCfiRootNode,
} from "./syntaxTree.ts";

export class EpubCfiStringifier {
	static stringifyRootNode({ parentPath, rangeStartPath, rangeEndPath }: IEpubCfiRootNode): string {
		// An end without a start still gets an empty start, as in `epubcfi(/2,,/4)`, so that it
		// stays in third place.
		const start = rangeStartPath || rangeEndPath ? `,${writePath(rangeStartPath)}` : "";
		const end = rangeEndPath ? `,${writePath(rangeEndPath)}` : "";
		return `epubcfi(${writePath(parentPath)}${start}${end})`;
	}
}

function writePath(path: IEpubCfiPathNode | null): string {
	return path ? path.localPaths.map(writeLocalPath).join("") + writeOffset(path.offset) : "";
}

function writeLocalPath({ steps, indirection }: IEpubCfiLocalPathNode): string {
	return (indirection ? "!" : "") + steps.map(writeStep).join("");
}

export function writeStep({ stepValue, assertion }: EpubCfiStepNode): string {
	return `/${stepValue}${writeAssertion(assertion)}`;
}

export function writeOffset(offset: EpubCfiOffsetNode | null): string {
	if (!offset) {
		return "";
	}
	const assertion = writeAssertion(offset.assertion);
	switch (offset.type) {
		case "OFFSET_CHARACTER":
			return `:${offset.characterOffset}${assertion}`;
		case "OFFSET_SPATIAL":
			return `@${offset.x}:${offset.y}${assertion}`;
		case "OFFSET_TEMPORAL": {
			const { seconds, x, y } = offset;
			// The type check lets a coordinate of 0 through, which a test for truth would drop.
			const point = typeof x === "number" && typeof y === "number" ? `@${x}:${y}` : "";
			return `~${seconds}${point}${assertion}`;
		}
	}
}

function writeAssertion(assertion: EpubCfiAssertionNode | null): string {
	if (!assertion) {
		return "";
	}
	let subject = "";
	if (assertion.type === "ASSERTION_XML_ID") {
		subject = escapeText(assertion.xmlId);
	} else if (assertion.type === "ASSERTION_TEXT_LOCATION") {
		const { textBefore, textAfter } = assertion;
		// Text after the place keeps its comma even with nothing before it, as in `[,b]`.
		subject = escapeText(textBefore ?? "") + (textAfter ? `,${escapeText(textAfter)}` : "");
	}
	return `[${subject}${assertion.parameters.map(writeParameter).join("")}]`;
}

function writeParameter({ name, values }: IEpubCfiParameterNode): string {
	return `;${escapeText(name)}=${values.map(escapeText).join(",")}`;
}

function escapeText(text: string): string {
	// `$&` stands for the matched character, so `a,b` becomes `a^,b` and a circumflex is doubled.
	return text.replace(/[\^[\](),;=]/g, "^$&");
}
