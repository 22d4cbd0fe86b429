import { ContentBlockClass } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type { NodePath } from "./nodePaths.ts";

/** Where a block is found in its parsed document, and what it is. Lists of headers are in document order. */
export interface ContentBlockHeader {
	/** The header's place in the list of all headers of the document. */
	readonly id: number;
	/** -1 at the top level. */
	readonly parentId: number;
	readonly blockClass: ContentBlockClass;
	readonly typeIndex: number;
	/** Of the block's element or, for text outside headings and paragraphs, of its first node. */
	readonly pathStart: NodePath;
	/** Of the last text of a text block; empty for others. */
	readonly endPath: NodePath;
	/** Only containers have some. */
	readonly children: ContentBlockHeader[];
}

const classCodes = [ContentBlockClass.CONTAINER, ContentBlockClass.MEDIA, ContentBlockClass.TEXT];

/** The longest path that can be packed. */
export const maximumPathLength = 255;

/**
 * Writes all headers of a document into one small array. Paths are written without the steps that lead to the
 * container around the block.
 */
export function packContentBlockHeaders(headers: readonly ContentBlockHeader[]): Int32Array {
	const words = [headers.filter(({ parentId }) => parentId === -1).length];
	for (const { blockClass, children, endPath, parentId, pathStart, typeIndex } of headers) {
		const baseLength = headers[parentId]?.pathStart.length ?? 0;
		const start = pathStart.slice(baseLength);
		const end = endPath.slice(baseLength);
		const classCode = classCodes.indexOf(blockClass);
		words.push((classCode << 24) | (typeIndex << 16) | (start.length << 8) | end.length);
		words.push(children.length, ...start, ...end);
	}
	return Int32Array.from(words);
}

export function unpackContentBlockHeaders(words: Int32Array): ContentBlockHeader[] {
	const headers: ContentBlockHeader[] = [];
	let position = 0;
	const readWord = (): number => words[position++] ?? 0;
	const readPath = (base: NodePath, length: number): NodePath => {
		position += length;
		return [...base, ...words.subarray(position - length, position)];
	};
	const readSiblings = (count: number, parent: ContentBlockHeader | null): void => {
		const base = parent?.pathStart ?? [];
		for (let index = 0; index < count; index++) {
			const kind = readWord();
			const numberOfChildren = readWord();
			const blockClass = classCodes[kind >> 24] ?? ContentBlockClass.TEXT;
			const header: ContentBlockHeader = {
				id: headers.length,
				parentId: parent?.id ?? -1,
				blockClass,
				typeIndex: (kind >> 16) & 255,
				pathStart: readPath(base, (kind >> 8) & 255),
				endPath: blockClass === ContentBlockClass.TEXT ? readPath(base, kind & 255) : [],
				children: [],
			};
			headers.push(header);
			parent?.children.push(header);
			readSiblings(numberOfChildren, header);
		}
	};
	readSiblings(readWord(), null);
	return headers;
}
