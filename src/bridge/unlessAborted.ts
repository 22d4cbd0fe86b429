import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { NativeSdkError } from "./bridgeErrors.ts";

/** Fails with "ABORTED" as soon as the signal comes, whatever becomes of the work. */
export function unlessAborted<Result>(signal: AbortSignal, work: () => Promise<Result>): Promise<Result> {
	return new Promise((resolve, reject) => {
		const abort = () => reject(new NativeSdkError(LumestraErrorType.ABORTED));
		if (signal.aborted) {
			abort();
			return;
		}
		signal.addEventListener("abort", abort);
		work()
			.then(resolve, reject)
			.finally(() => signal.removeEventListener("abort", abort));
	});
}
