import { vi } from "vitest";
import { page } from "vitest/browser";
import type { ScriptedFrame } from "./scriptedFrame.ts";

/** The machine may be busy. */
export const until = (check: () => void) => vi.waitFor(check, { timeout: 10_000 });

/** As a reader does, in the middle. */
export async function click({ iframe }: ScriptedFrame): Promise<void> {
	await page.elementLocator(iframe).click();
}
