import { describeToken, type EpubCfiToken } from "./EpubCfiTokenizer.ts";
import type { EpubCfiParserErrorType, IEpubCfiParserError } from "./syntaxTree.ts";

type TokenOf<Type extends EpubCfiToken["type"]> = EpubCfiToken & { type: Type };

/** Walks over the tokens of a CFI, or of one assertion in it, and notes what was not expected. */
export class EpubCfiTokenReader {
	readonly #tokens: readonly EpubCfiToken[];
	readonly #srcEnd: number;
	readonly #errors: IEpubCfiParserError[];
	#index = 0;

	constructor(tokens: readonly EpubCfiToken[], srcEnd: number, errors: IEpubCfiParserError[]) {
		this.#tokens = tokens;
		this.#srcEnd = srcEnd;
		this.#errors = errors;
	}

	/** A reader of the tokens inside an assertion. */
	enter(assertion: TokenOf<"ASSERTION">): EpubCfiTokenReader {
		return new EpubCfiTokenReader(assertion.tokens, assertion.srcEnd, this.#errors);
	}

	peek(): EpubCfiToken | undefined {
		return this.#tokens[this.#index];
	}

	take(): EpubCfiToken | undefined {
		return this.#tokens[this.#index++];
	}

	takeIf<Type extends EpubCfiToken["type"]>(type: Type): TokenOf<Type> | null {
		const token = this.peek();
		if (token?.type !== type) {
			return null;
		}
		this.#index++;
		return token as TokenOf<Type>;
	}

	/** Like `takeIf`, but another token is an error, and stays to be read. */
	expect<Type extends EpubCfiToken["type"]>(
		type: Type,
		errorType: EpubCfiParserErrorType,
	): TokenOf<Type> | null {
		const token = this.takeIf(type);
		if (!token) {
			this.report(errorType, this.peek());
		}
		return token;
	}

	report(type: EpubCfiParserErrorType, token: EpubCfiToken | undefined): void {
		this.#errors.push({
			type,
			srcOffset: token ? token.srcOffset : this.#srcEnd,
			value: token ? describeToken(token) : "",
		});
	}
}
