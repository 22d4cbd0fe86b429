import Bowser from "bowser";

let sharedParser: Bowser.Parser.Parser | null = null;

function getParser(): Bowser.Parser.Parser {
	// The parser refuses an empty text, which is all that a script host without a navigator could give.
	sharedParser ??= Bowser.getParser((typeof navigator === "object" && navigator.userAgent) || "unknown");
	return sharedParser;
}

/** What the web view's user agent says about browser, system and device. */
export class BrowserDetector {
	/** Names are written as "Chrome", "Firefox", "Safari". */
	static isBrowser(name: string): boolean {
		return getParser().getBrowserName() === name;
	}

	/** Names are written as "Android", "iOS", "macOS", "Windows". */
	static isOS(name: string): boolean {
		return BrowserDetector.getOsName() === name;
	}

	/** An iPhone or iPad, also one that calls itself a Mac. */
	static isIosDevice(): boolean {
		return BrowserDetector.isOS("iOS") || BrowserDetector.isPosingAsMac();
	}

	/** iPads ask for desktop pages by default and then call themselves a Mac, which has no touch screen. */
	static isPosingAsMac(): boolean {
		const isMac = BrowserDetector.isOS("macOS") || globalThis.navigator?.platform === "MacIntel";
		return isMac && navigator.maxTouchPoints > 1;
	}

	/** Null elsewhere, and on an iPad that calls itself a Mac. */
	static getIosMajorVersion(): number | null {
		return BrowserDetector.isOS("iOS") ? Number.parseInt(BrowserDetector.getOsVersion(), 10) || null : null;
	}

	static isPlatform(type: "desktop" | "mobile" | "tablet"): boolean {
		const reported = getParser().getPlatformType();
		return type === (reported === "desktop" && BrowserDetector.isPosingAsMac() ? "tablet" : reported);
	}

	static isRenderingEngine(name: string): boolean {
		return getParser().getEngineName() === name;
	}

	/** Takes conditions such as `{ Safari: ">=14" }`; a browser without a known version satisfies none. */
	static isSupportedBrowser(query: Record<string, string>): boolean {
		return getParser().satisfies(query) === true;
	}

	static getOsVersion(): string {
		return getParser().getOSVersion() || "";
	}

	static getOsName(): string {
		return getParser().getOSName() || "";
	}
}
