import { LumestraError } from "../../core/errors/LumestraError.ts";
import { isTransferFailure } from "./isTransferFailure.ts";

interface SecondTry<Answer> {
	askAgain?: () => Promise<Answer>;
	/** Whoever waited longer for nothing, in milliseconds, has waited enough. */
	longestWait?: number;
}

/** What got lost once on its way mostly comes the next time. */
export async function askTwice<Answer>(
	ask: () => Promise<Answer>,
	{ askAgain = ask, longestWait = 5000 }: SecondTry<Answer> = {},
): Promise<Answer> {
	const start = performance.now();
	try {
		return await ask();
	} catch (error) {
		if (isLost(error) && performance.now() - start < longestWait) {
			return askAgain();
		}
		throw error;
	}
}

/** Whether it may still come when it is asked for again. What was aborted isn't wanted any more. */
export function isLost(error: unknown): boolean {
	return isTransferFailure(error) && !LumestraError.isLumestraAbortedError(error);
}
