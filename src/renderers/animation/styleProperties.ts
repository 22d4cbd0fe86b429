/** Parts of a transform, applied in the order translation, rotation about x, y and z. */
export interface TransformDescription {
	x?: string;
	y?: string;
	z?: string;
	rotationX?: string;
	rotationY?: string;
	rotationZ?: string;
}

/** Style properties in camel case, without prefixes. */
export interface StyleDescription {
	boxShadow?: string;
	opacity?: string;
	perspective?: string;
	transform?: TransformDescription;
	transformOrigin?: string;
	visibility?: string;
	zIndex?: string;
}

export interface KeyframeDescription extends StyleDescription {
	/** Between 0 and 1. Frames without one are spaced evenly. */
	offset?: number;
}

type StyleProperties = Record<string, string>;

const prefixes = ["webkit", "moz", "ms"];

/** The properties under the names that the element's style knows; others are left out. */
export function buildStyleProperties(element: HTMLElement, description: StyleDescription): StyleProperties {
	const properties: StyleProperties = {};
	for (const [key, value] of Object.entries(description)) {
		const name = findPropertyName(element.style, key);
		const text: unknown = value && typeof value === "object" ? toTransformText(value) : value;
		if (name && typeof text === "string") {
			properties[name] = text;
		}
	}
	return properties;
}

export function applyStyle(element: HTMLElement, description: StyleDescription): void {
	Object.assign(element.style, buildStyleProperties(element, description));
}

export function buildKeyframes(element: HTMLElement, frames: readonly KeyframeDescription[]): Keyframe[] {
	// "offset" is also the name of a style property, but here it places the frame.
	return frames.map(({ offset, ...description }) => ({
		...buildStyleProperties(element, description),
		...(offset === undefined ? {} : { offset }),
	}));
}

function findPropertyName(style: CSSStyleDeclaration, key: string): string | undefined {
	const prefixed = key.charAt(0).toUpperCase() + key.slice(1);
	return [key, ...prefixes.map((prefix) => prefix + prefixed)].find((name) => name in style);
}

function toTransformText({ x, y, z, rotationX, rotationY, rotationZ }: TransformDescription): string {
	let text = "";
	if (z) {
		text += `translate3d(${x ?? 0},${y ?? 0},${z}) `;
	} else if (x || y) {
		text += `translate(${x ?? 0},${y ?? 0}) `;
	}
	for (const [name, angle] of Object.entries({
		rotateX: rotationX,
		rotateY: rotationY,
		rotateZ: rotationZ,
	})) {
		text += angle ? `${name}(${angle}) ` : "";
	}
	return text;
}
