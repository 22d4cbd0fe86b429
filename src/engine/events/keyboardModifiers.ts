/*
 * Takes a snapshot of the modifier and lock keys from a DOM keyboard event, as plain booleans.
 */
import type { KeyboardModifiers } from "./inputEvents.ts";

export function readKeyboardModifiers(event: KeyboardEvent): KeyboardModifiers {
	// getModifierState() answers false for a key name that the platform does not know.
	return {
		alt: event.getModifierState("Alt"),
		altGraph: event.getModifierState("AltGraph"),
		capsLock: event.getModifierState("CapsLock"),
		control: event.getModifierState("Control"),
		meta: event.getModifierState("Meta"),
		numLock: event.getModifierState("NumLock"),
		os: event.getModifierState("OS"),
		scrollLock: event.getModifierState("ScrollLock"),
		shift: event.getModifierState("Shift"),
	};
}
