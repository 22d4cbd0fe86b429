// biome-ignore-all lint/suspicious/noShadowRestrictedNames: It is what this file is for.

/*
 * The book's scripts share their window with the reader's, and may give its global names to things of their own:
 * "Range" and "URL" are popular. The bundler puts these exports in the place of the names, everywhere in the reader's
 * script.
 */

/** Libraries also replace functions that belong to these, such as `Array.from`. */
const extendedClasses: readonly string[] = ["Array", "Date", "Number", "Promise", "String", "URL"];

/** What is called by way of the prototypes. All of their members would take too long to copy. */
const prototypeMembers: Readonly<Record<string, string>> = {
	Element: `attributes firstElementChild getAttribute getAttributeNS localName matches namespaceURI nextElementSibling
		prefix querySelectorAll removeAttribute removeAttributeNS removeAttributeNode setAttribute setAttributeNS`,
	Node: `childNodes firstChild insertBefore isConnected lastChild nextSibling nodeType ownerDocument parentNode
		previousSibling removeChild textContent`,
};

export const {
	Array,
	Blob,
	clearTimeout,
	Date,
	Document,
	DOMException,
	DOMParser,
	DOMRect,
	DOMRectReadOnly,
	Element,
	Event,
	getComputedStyle,
	HTMLMediaElement,
	Image,
	JSON,
	Map,
	Math,
	MutationObserver,
	Node,
	Number,
	ProgressEvent,
	Promise,
	queueMicrotask,
	Range,
	Set,
	setTimeout,
	StorageEvent,
	String,
	UIEvent,
	URL,
	WeakMap,
} = new Proxy(window as unknown as typeof globalThis, {
	get(platform, name: string) {
		const original = Reflect.get(platform, name);
		if (name in prototypeMembers) {
			return copyPrototype(original, prototypeMembers[name]?.split(/\s+/) ?? []);
		}
		if (typeof original !== "function") {
			return Object.create(null, Object.getOwnPropertyDescriptors(original));
		}
		return extendedClasses.includes(name) ? copyClass(original) : original;
	},
});

/** Makes the same objects as the original, with the functions that this has now. */
function copyClass(original: () => unknown): object {
	const copy = original.bind(window);
	for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(original))) {
		Object.defineProperty(copy, name, { value: typeof value === "function" ? value.bind(original) : value });
	}
	return copy;
}

function copyPrototype(original: { prototype: object }, names: readonly string[]): object {
	const members = names.map((name) => [
		name,
		Object.getOwnPropertyDescriptor(original.prototype, name) ?? {},
	]);
	const copy = (original as unknown as () => unknown).bind(window);
	return Object.defineProperty(copy, "prototype", {
		value: Object.create(original.prototype, Object.fromEntries(members)),
	});
}
