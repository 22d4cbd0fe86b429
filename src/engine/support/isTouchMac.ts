import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";

/** True on tablets that pose as desktop computers; a real Mac has no touch screen. */
export function isTouchMac(): boolean {
	return BrowserDetector.isOS("macOS") && navigator.maxTouchPoints > 1;
}
