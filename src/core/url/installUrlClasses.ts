import { URL } from "./URL.ts";
import { URLSearchParams } from "./URLSearchParams.ts";

/** Makes our URL classes those of the whole page. Call it before anything else makes a URL. */
export function installUrlClasses(): void {
	try {
		Object.assign(globalThis, { URL, URLSearchParams });
	} catch (error) {
		console.error("Failed to polyfill URL and URLSearchParams", error);
	}
}
