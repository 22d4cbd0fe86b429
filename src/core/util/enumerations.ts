/**
 * Names fixed choices. The two constant objects double as union types of their own strings, while
 * the key codes form a numeric enum, which also maps each number back to its name.
 */
export const Axis = { X: "X", Y: "Y" } as const;
export type Axis = (typeof Axis)[keyof typeof Axis];

export const TextDirection = { LTR: "LTR", RTL: "RTL" } as const;
export type TextDirection = (typeof TextDirection)[keyof typeof TextDirection];

/** For embedders of the engine: the reader page doesn't use it. */
export enum KeyCode {
	KEY_LEFT = 37,
	KEY_RIGHT = 39,
	KEY_UP = 38,
	KEY_DOWN = 40,
	KEY_PAGEDOWN = 34,
	KEY_PAGEUP = 33,
	KEY_ESC = 27,
	KEY_ENTER = 13,
	KEY_BACK = 8,
	KEY_DEL = 46,
	KEY_SHIFT = 16,
	KEY_CTRL = 17,
	KEY_ALT = 18,
	KEY_ALTGR = 225,
	KEY_META = 91,
	KEY_CHAR_R = 82,
	KEY_CHAR_S = 83,
	KEY_CHAR_F = 70,
	KEY_CHAR_U = 85,
	KEY_CHAR_Z = 90,
}
