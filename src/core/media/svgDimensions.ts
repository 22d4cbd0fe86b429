import { BomAwareTextDecoder } from "../io/BomAwareTextDecoder.ts";
import type { ImageDimensions } from "./imageDimensions.ts";

// A percentage says nothing of the picture itself.
const widthAttribute = /\swidth\s*=\s*["']?(\d+)(?![\d%]|\.\d*%)/;
const heightAttribute = /\sheight\s*=\s*["']?(\d+)(?![\d%]|\.\d*%)/;
const viewBoxAttribute = /\sviewBox\s*=\s*["'](-?\d+\s+-?\d+\s+\d+\s+\d+\s*)["']/;

/** The size that the first telling svg tag gives; null for a file that is no SVG or tells none. */
export function readSvgDimensions(bytes: Uint8Array): ImageDimensions | null {
	const start = bytes.findIndex((byte) => !isWhiteSpace(byte));
	const next = String.fromCharCode(bytes[start + 1] ?? 0);
	if (bytes[start] !== 0x3c || !/[?s]/i.test(next)) {
		return null;
	}
	const text = BomAwareTextDecoder.getInstance().decode(bytes);
	// Each tag is cut out first: a pattern over the whole text can take quadratic time.
	let position = text.indexOf("<svg");
	while (position >= 0) {
		const end = text.indexOf(">", position);
		if (end < 0) {
			return null;
		}
		const size = readTag(text.slice(position, end));
		if (size) {
			return size.width > 0 && size.height > 0 ? size : null;
		}
		position = text.indexOf("<svg", end);
	}
	return null;
}

function readTag(tag: string): ImageDimensions | null {
	const width = widthAttribute.exec(tag)?.[1];
	const height = heightAttribute.exec(tag)?.[1];
	if (width !== undefined && height !== undefined) {
		return { width: Number(width), height: Number(height) };
	}
	const viewBox = viewBoxAttribute.exec(tag)?.[1]?.split(" ") ?? [];
	return viewBox.length === 4 ? { width: Number(viewBox[2]), height: Number(viewBox[3]) } : null;
}

function isWhiteSpace(byte: number): boolean {
	return byte === 0x20 || (byte >= 0x09 && byte <= 0x0d);
}
