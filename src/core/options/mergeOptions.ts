/** What may be given to change options: any of their keys, nested records included. */
export type OptionsPatch<T> = T extends readonly unknown[] | ((...given: never[]) => unknown) | EventTarget
	? T
	: T extends object
		? { [K in keyof T]?: OptionsPatch<T[K]> | undefined }
		: T;

type OptionsRecord = Record<string, unknown>;

/**
 * A new record with the given options over the base: records merge key by key, and lists are replaced whole. A key
 * that is present with `undefined` is skipped, or with `dropUnset` removed, so that a later merge over the defaults
 * brings its default back. So is all but a record where the base has one: many hosts spell out with null what they leave
 * empty, and who reads the options counts on every group. Over any other value null replaces it. Over a
 * default's list all but a list and null is skipped.
 */
export function mergeOptions<T extends object>(
	given: NoInfer<OptionsPatch<T> | Partial<T>> | null | undefined,
	base: T,
	dropUnset = false,
): T {
	return mergeRecords((given ?? {}) as OptionsRecord, base as OptionsRecord, dropUnset) as T;
}

/** Copies records and lists, to any depth. Functions, elements and class instances are shared. */
export function copyOptions<T>(options: T): T {
	return copyValue(options) as T;
}

function mergeRecords(given: OptionsRecord, base: OptionsRecord, dropUnset: boolean): OptionsRecord {
	const merged = copyRecord(base);
	for (const key of keysOf(given)) {
		const value = given[key];
		// Present options can't tell: some hold a list where true will do, too.
		const needsList = !dropUnset && Array.isArray(base[key]) && value !== null;
		if (
			value === undefined ||
			(isPlainRecord(base[key]) && !isPlainRecord(value)) ||
			(needsList && !Array.isArray(value))
		) {
			if (dropUnset) {
				delete merged[key];
			}
		} else if (isPlainRecord(value)) {
			const baseValue = base[key];
			merged[key] = mergeRecords(value, isPlainRecord(baseValue) ? baseValue : {}, dropUnset);
		} else {
			merged[key] = copyValue(value);
		}
	}
	return merged;
}

function copyValue(value: unknown): unknown {
	if (Array.isArray(value)) {
		return value.map(copyValue);
	}
	return isPlainRecord(value) ? copyRecord(value) : value;
}

function copyRecord(record: OptionsRecord): OptionsRecord {
	const copy: OptionsRecord = {};
	for (const key of keysOf(record)) {
		copy[key] = copyValue(record[key]);
	}
	return copy;
}

/** Options arrive as a host's JSON, where a key "__proto__" would replace the record's prototype. */
function keysOf(record: OptionsRecord): string[] {
	return Object.keys(record).filter((key) => key !== "__proto__");
}

/** Holds for records of other windows too, whose prototype is another `Object.prototype`. */
function isPlainRecord(value: unknown): value is OptionsRecord {
	if (typeof value !== "object" || value === null || Array.isArray(value)) {
		return false;
	}
	const prototype: unknown = Object.getPrototypeOf(value);
	return prototype === null || Object.getPrototypeOf(prototype) === null;
}
