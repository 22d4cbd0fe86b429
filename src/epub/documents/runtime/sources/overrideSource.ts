import { overrideMethod, overrideProperty } from "../platform/memberOverride.ts";

export interface SourceOverride {
	/** What the book's scripts last named; null for the platform's value. */
	get(element: Element): string | null;
	/** Null when a script took the source away. False when the platform is to deal with the source. */
	set(element: Element, source: string | null): boolean;
}

/**
 * Stands between the book's scripts and the attribute by which elements name a file, and the property of the same
 * name.
 */
export function overrideSource<Target extends Element, Name extends keyof Target & string>(
	prototype: Target,
	name: Name,
	override: SourceOverride,
): void {
	const isMeant = (attribute: unknown) => String(attribute).toLowerCase() === name;
	overrideProperty(prototype, name, {
		get: (element, platform) => override.get(element) ?? platform.get(element),
		set: (element, value, platform) => {
			if (!override.set(element, String(value))) {
				platform.set(element, value);
			}
		},
	});
	overrideMethod(prototype, "getAttribute", (element, args, platform) =>
		isMeant(args[0]) ? (override.get(element) ?? platform(...args)) : platform(...args),
	);
	overrideMethod(prototype, "hasAttribute", (element, args, platform) =>
		isMeant(args[0]) && override.get(element) !== null ? true : platform(...args),
	);
	overrideMethod(prototype, "setAttribute", (element, args, platform) => {
		if (!isMeant(args[0]) || !override.set(element, String(args[1]))) {
			platform(...args);
		}
	});
	overrideMethod(prototype, "removeAttribute", (element, args, platform) => {
		if (isMeant(args[0])) {
			override.set(element, null);
		}
		platform(...args);
	});
}
