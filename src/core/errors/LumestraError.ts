/** Codes shared by all components. */
export const LumestraErrorType = {
	/** Cancelled work: callers drop such errors without logging them. */
	ABORTED: "ABORTED",
} as const;
export type LumestraErrorType = (typeof LumestraErrorType)[keyof typeof LumestraErrorType];

const legacyAbortCode = 20;

/** The base of every error of the system: who failed, a code, and a free text. */
export class LumestraError extends Error {
	readonly namespace: string;
	readonly errorType: string;
	readonly errorMessage: string;

	constructor(namespace: string, errorType: string, errorMessage?: string) {
		const text = errorMessage || "";
		super(`[${namespace}] ${errorType} :: ${text}`);
		this.namespace = namespace;
		this.errorType = errorType;
		this.errorMessage = text;
	}

	override toString(): string {
		return this.message;
	}

	/** Also true for the records that workers and the bridge send in an error's place. */
	static isLumestraError(
		value: unknown,
	): value is { namespace: string; errorType: string; errorMessage?: string } {
		if (value instanceof LumestraError) {
			return true;
		}
		if (typeof value !== "object" || value === null) {
			return false;
		}
		const record = value as { errorType?: unknown; namespace?: unknown };
		return typeof record.errorType === "string" && typeof record.namespace === "string";
	}

	/** True for cancelled work, the platform's own abort exception included. */
	static isLumestraAbortedError(value: unknown): boolean {
		if (LumestraError.isLumestraError(value)) {
			return value.errorType === LumestraErrorType.ABORTED;
		}
		return (
			typeof DOMException !== "undefined" &&
			value instanceof DOMException &&
			(value.code === legacyAbortCode || value.name === "AbortError")
		);
	}
}
