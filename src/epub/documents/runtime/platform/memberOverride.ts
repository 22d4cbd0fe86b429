import { Logger } from "../../../../core/logging/Logger.ts";

/** A property as the platform has it, for any object that inherits it. */
interface PlatformProperty<Target, Value> {
	get(target: Target): Value;
	set(target: Target, value: unknown): void;
}

interface PropertyOverride<Target, Value> {
	get?(target: Target, platform: PlatformProperty<Target, Value>): unknown;
	set?(target: Target, value: unknown, platform: PlatformProperty<Target, Value>): void;
}

// biome-ignore lint/suspicious/noExplicitAny: The arguments are whatever the platform's method takes.
type Method = (...args: any[]) => unknown;

/**
 * Puts the reader's own accessors in the place of a property that the book's scripts use. What the override leaves
 * out stays the platform's, as does a property that can't be replaced.
 */
export function overrideProperty<Target extends object, Name extends keyof Target & string>(
	owner: Target,
	name: Name,
	override: PropertyOverride<Target, Target[Name]>,
): void {
	const descriptor = findDescriptor(owner, name);
	const platform: PlatformProperty<Target, Target[Name]> = {
		get: (target) => (descriptor?.get ? descriptor.get.call(target) : descriptor?.value),
		set: (target, value) => descriptor?.set?.call(target, value),
	};
	define(owner, name, descriptor, {
		get(this: Target | undefined) {
			const target = receiver(this);
			return override.get ? override.get(target, platform) : platform.get(target);
		},
		set(this: Target | undefined, value: unknown) {
			const target = receiver(this);
			if (override.set) {
				override.set(target, value, platform);
			} else {
				platform.set(target, value);
			}
		},
	});
}

/** The same for a method. The override gets the platform's one bound to the target. */
export function overrideMethod<Target extends object, Name extends keyof Target & string>(
	owner: Target,
	name: Name,
	override: (target: Target, args: Parameters<Extract<Target[Name], Method>>, platform: Method) => unknown,
): void {
	const descriptor = findDescriptor(owner, name);
	const method: unknown = descriptor?.value;
	if (typeof method !== "function") {
		Logger.logWarning(`${describe(owner)}.${name} is not a method.`);
		return;
	}
	define(owner, name, descriptor, {
		writable: true,
		value(this: Target | undefined, ...args: Parameters<Extract<Target[Name], Method>>) {
			const target = receiver(this);
			return override(target, args, (...platformArgs) => method.apply(target, platformArgs));
		},
	});
}

/** Members of the window are called by their mere names, too. */
function receiver<Target extends object>(target: Target | undefined): Target {
	return target ?? (window as unknown as Target);
}

function define(
	owner: object,
	name: string,
	current: PropertyDescriptor | undefined,
	replacement: PropertyDescriptor,
): void {
	if (!current) {
		Logger.logWarning(`Property descriptor not found: ${name}`);
	} else if (
		!Reflect.defineProperty(owner, name, {
			...replacement,
			configurable: true,
			enumerable: current.enumerable === true,
		})
	) {
		Logger.logWarning(`${describe(owner)}.${name} not configurable`);
	}
}

function findDescriptor(owner: object, name: string): PropertyDescriptor | undefined {
	for (
		let object: object | null = owner;
		object && object !== Object.prototype;
		object = Object.getPrototypeOf(object)
	) {
		const descriptor = Object.getOwnPropertyDescriptor(object, name);
		if (descriptor) {
			return descriptor;
		}
	}
	return undefined;
}

function describe(owner: object): string {
	return owner.constructor.name;
}
