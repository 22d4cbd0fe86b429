import { BrowserDetector } from "./BrowserDetector.ts";
import { canCreateObjectUrls } from "./objectUrls.ts";

let blobUrlSupported: boolean | null = null;
let probe: HTMLElement | null = null;
const supportedDeclarations = new Map<string, boolean>();

/** Features of the web view, each tested once. */
export class RuntimePlatform {
	static isBlobUrlSupported(): boolean {
		blobUrlSupported ??= canCreateObjectUrls() && !isIosUpTo9();
		return blobUrlSupported;
	}

	/** True when the web view keeps the value exactly as it is written. */
	static isCssDeclarationSupported(property: string, value: string): boolean {
		if (typeof document === "undefined") {
			return false;
		}
		const key = `${property}:${value}`;
		let supported = supportedDeclarations.get(key);
		if (supported === undefined) {
			probe ??= document.createElement("div");
			probe.style.setProperty(property, value);
			supported = probe.style.getPropertyValue(property) === value;
			probe.style.removeProperty(property);
			supportedDeclarations.set(key, supported);
		}
		return supported;
	}
}

/** Frames of these systems load object URLs unreliably. */
function isIosUpTo9(): boolean {
	return BrowserDetector.isOS("iOS") && Number.parseInt(BrowserDetector.getOsVersion(), 10) <= 9;
}
