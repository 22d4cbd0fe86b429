/** A version number, ordered as Semantic Versioning orders it. */
export class Version {
	readonly major: number;
	readonly minor: number;
	readonly patch: number;
	readonly preRelease: readonly (number | string)[];
	readonly build: string;

	constructor(
		major: number,
		minor = 0,
		patch = 0,
		preRelease: readonly (number | string)[] = [],
		build = "",
	) {
		this.major = major;
		this.minor = minor;
		this.patch = patch;
		this.preRelease = preRelease;
		this.build = build;
	}

	/** Negative when this version comes before the other. The build text doesn't count. */
	compareTo(other: Version): number {
		return (
			this.major - other.major ||
			this.minor - other.minor ||
			this.patch - other.patch ||
			comparePreReleases(this.preRelease, other.preRelease)
		);
	}

	/** For embedders. */
	toString(): string {
		const preRelease = this.preRelease.length ? `-${this.preRelease.join(".")}` : "";
		const build = this.build ? `+${this.build}` : "";
		return `${this.major}.${this.minor}.${this.patch}${preRelease}${build}`;
	}
}

/** Reads as much of a version as the text starts with; null when it starts with no number. */
export function parseVersion(text: string): Version | null {
	const trimmed = text.trim();
	const numbers = /^(\d+)(?:\.(\d+)(?:\.(\d+))?)?/.exec(trimmed);
	if (!numbers) {
		return null;
	}
	const rest = trimmed.slice(numbers[0].length);
	const buildStart = rest.indexOf("+");
	let preRelease: (number | string)[] = [];
	let build = "";
	if (rest.startsWith("+") || rest.startsWith("-")) {
		build = buildStart < 0 ? "" : rest.slice(buildStart + 1);
	}
	if (rest.startsWith("-")) {
		preRelease = parsePreRelease(rest.slice(1, buildStart < 0 ? undefined : buildStart));
	}
	return new Version(Number(numbers[1]), Number(numbers[2] ?? 0), Number(numbers[3] ?? 0), preRelease, build);
}

/** One malformed identifier makes the whole list worthless. */
function parsePreRelease(text: string): (number | string)[] {
	const identifiers = text.split(".");
	if (!identifiers.every((identifier) => /^[0-9A-Za-z]+$/.test(identifier))) {
		return [];
	}
	return identifiers.map((identifier) => (/^\d+$/.test(identifier) ? Number(identifier) : identifier));
}

function comparePreReleases(a: readonly (number | string)[], b: readonly (number | string)[]): number {
	if (!a.length || !b.length) {
		// The release comes after its pre-releases.
		return b.length - a.length;
	}
	for (const [i, left] of a.entries()) {
		const right = b[i];
		if (right === undefined) {
			break;
		}
		const order = compareIdentifiers(left, right);
		if (order) {
			return order;
		}
	}
	return a.length - b.length;
}

/** Numbers come before texts. */
function compareIdentifiers(a: number | string, b: number | string): number {
	if (typeof a !== typeof b) {
		return typeof a === "number" ? -1 : 1;
	}
	return a < b ? -1 : a > b ? 1 : 0;
}
