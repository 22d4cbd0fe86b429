/** A broken invariant of the system itself. */
export class InternalError extends Error {
	readonly errorMessage: string | undefined;

	constructor(errorMessage?: string) {
		super(`[lumestra.internal] ${errorMessage ?? ""}`);
		this.errorMessage = errorMessage;
	}
}
