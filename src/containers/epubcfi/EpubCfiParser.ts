/*
 * Turns CFI text into a syntax tree by recursive descent over a token list made up front. The
 * constructor cuts and tokenizes the text; `parse` then reads a parent path and, after commas, the
 * two range paths, each as local paths followed by an offset. One token reader carries the
 * position through all of it, so the order of the calls is the grammar. The root and the reader
 * share one `errors` array.
 */
import { cfiStart, EpubCfiTokenizer } from "./EpubCfiTokenizer.ts";
import { EpubCfiTokenReader } from "./EpubCfiTokenReader.ts";
import { parseOffset, parseStep } from "./parseCfiParts.ts";
import {
	createRootNode,
	EpubCfiParserErrorType,
	type IEpubCfiLocalPathNode,
	type IEpubCfiPathNode,
	type IEpubCfiRootNode,
} from "./syntaxTree.ts";

/** Reads as much of a CFI as makes sense and lists every problem in the root's `errors`. Never throws. */
export class EpubCfiParser {
	readonly #root: IEpubCfiRootNode;
	readonly #tokens: EpubCfiTokenReader;

	/** Words before the CFI are passed over; anything but a text counts as an empty one. */
	constructor(text: unknown) {
		let src = typeof text === "string" ? text.replace(/[^\t\n\r\u0020-\ufffd]/g, "") : "";
		// Without a start mark `indexOf` gives -1, which is raised to 0: the whole text stays and
		// then fails the `START` check.
		src = src.slice(Math.max(src.indexOf(cfiStart), 0));
		this.#root = { ...createRootNode(), srcOffset: 0, src, srcModified: src !== text };
		this.#tokens = new EpubCfiTokenReader(new EpubCfiTokenizer(src).readAll(), src.length, this.#root.errors);
	}

	static parse(text: unknown): IEpubCfiRootNode {
		return new EpubCfiParser(text).parse();
	}

	/** For embedders. */
	static isEpubCfi(text: string): boolean {
		return text.includes(cfiStart);
	}

	/** To be called once. */
	parse(): IEpubCfiRootNode {
		const root = this.#root;
		const tokens = this.#tokens;
		if (!tokens.expect("START", EpubCfiParserErrorType.INVALID_EPUBCFI_START)) {
			return root;
		}
		root.parentPath = this.#parsePath(cfiStart.length);
		const comma = tokens.takeIf("COMMA");
		if (comma) {
			root.rangeStartPath = this.#parsePath(comma.srcOffset + 1);
			// In `epubcfi(/2,/4)` the start path is kept, and the missing comma is reported at the
			// `)`, which is still there for the `END` check.
			const secondComma = tokens.expect("COMMA", EpubCfiParserErrorType.MISSING_END_RANGE);
			if (secondComma) {
				root.rangeEndPath = this.#parsePath(secondComma.srcOffset + 1);
			}
		}
		tokens.expect("END", EpubCfiParserErrorType.INVALID_EPUBCFI_END);
		return root;
	}

	#parsePath(srcOffset: number): IEpubCfiPathNode {
		const localPaths = this.#parseLocalPaths();
		const offset = parseOffset(this.#tokens);
		const next = this.#tokens.peek()?.type;
		// Unread tokens before the next comma or closing parenthesis make the path incomplete.
		return { type: "PATH", srcOffset, localPaths, offset, complete: next === "COMMA" || next === "END" };
	}

	#parseLocalPaths(): IEpubCfiLocalPathNode[] {
		const tokens = this.#tokens;
		const localPaths: IEpubCfiLocalPathNode[] = [];
		let indirection = false;
		for (;;) {
			const sign = tokens.takeIf("INDIRECTION");
			if (sign) {
				if (indirection) {
					tokens.report(EpubCfiParserErrorType.INVALID_INDIRECTION, sign);
				}
				indirection = true;
				continue;
			}
			const srcOffset = tokens.peek()?.srcOffset;
			const steps = [];
			for (let step = parseStep(tokens); step; step = parseStep(tokens)) {
				steps.push(step);
			}
			// `/6/4!/4` gives two local paths, the second with `indirection` set. A trailing `!`
			// still gives one without steps, so the reference is not lost.
			if (steps.length > 0 || indirection) {
				localPaths.push({ type: "LOCAL_PATH", srcOffset, steps, indirection });
			}
			if (steps.length === 0) {
				return localPaths;
			}
			indirection = false;
		}
	}
}
