/*
 * Turns a SMIL document into a tree of plain node data: a root, its body, and nested seq and par
 * entries. Control goes from parseMediaOverlay down through createSeq, which calls itself by way
 * of createInnerSeq and hands each par to createPar. Faults inside the body are logged and the
 * entry is dropped or kept with less, while a document without a usable body throws. One counter
 * travels through the whole recursion, so that long overlays give way to other work at regular
 * intervals.
 */
import { getAttribute } from "../../core/dom/documentMembers.ts";
import { NodeDataUtils, type XmlElementNodeData } from "../../core/dom/NodeDataUtils.ts";
import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import type { IResourceMetadata } from "../../core/io/resource.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import { parseSmilClockValue } from "./smilClockValue.ts";

export interface IEpubMediaOverlayText extends XmlElementNodeData {
	src: string;
}

export interface IEpubMediaOverlayAudio extends XmlElementNodeData {
	src: string;
	clipBeginMs: number;
	/** Null when the clip runs to the end of the file. */
	clipEndMs: number | null;
}

/** A piece of text, with the clip in which it is read aloud. */
export interface IEpubMediaOverlayPar extends XmlElementNodeData {
	text: IEpubMediaOverlayText;
	audio: IEpubMediaOverlayAudio | null;
}

/** The body of an overlay, or a part of it that belongs to one element of the text. */
export interface IEpubMediaOverlaySeq extends XmlElementNodeData {
	children: (IEpubMediaOverlayPar | IEpubMediaOverlaySeq)[];
	/**
	 * Null when the element has no such attribute. Inner parts without one are still kept.
	 */
	textRef: string | null;
}

export interface IEpubMediaOverlayRoot extends XmlElementNodeData {
	body: IEpubMediaOverlaySeq;
}

export interface IEpubMediaOverlayResult {
	mediaOverlay: IEpubMediaOverlayRoot;
	metadata: IResourceMetadata;
}

/** There may be one for every word of a book. The page gets to do something else after so many. */
const parsAtOnce = 5000;

/** Reads a SMIL document. The path names it in errors. */
export async function parseMediaOverlay(document: Document, path: string): Promise<IEpubMediaOverlayRoot> {
	const root: Element | null = document.documentElement;
	if (!root) {
		throw createError(`${path}: document element not found`);
	}
	const bodyElement = Array.from(root.children).find(({ localName }) => localName === "body");
	if (!bodyElement) {
		throw createError(`${path}: body element not found`);
	}
	// An object and not a number, so that all nested calls count in the same place.
	const body = await createSeq(bodyElement, path, { pars: 0 });
	// Entries that were dropped don't count: a body whose pars all lack a text ends here too.
	if (body.children.length === 0) {
		throw createError(`${path}: smil body missing valid seq and par children`);
	}
	// The spread comes first, so that the body and child nodes set here win over what it may
	// carry.
	return { ...NodeDataUtils.createXmlElementNodeData(root), body, childNodes: [body] };
}

async function createSeq(
	element: Element,
	path: string,
	read: { pars: number },
): Promise<IEpubMediaOverlaySeq> {
	const children: (IEpubMediaOverlayPar | IEpubMediaOverlaySeq)[] = [];
	for (const child of Array.from(element.children)) {
		let entry: IEpubMediaOverlayPar | IEpubMediaOverlaySeq | null = null;
		if (child.localName === "par") {
			// Counted before the par is checked, so dropped ones count as well. The pauses come at
			// par 5000, 10,000 and so on, however the pars are spread over seqs.
			if (++read.pars % parsAtOnce === 0) {
				// A timer and not a resolved promise: promise callbacks would run before the
				// browser gets to handle input or paint.
				await new Promise((resolve) => setTimeout(resolve));
			}
			entry = createPar(child, path);
		} else if (child.localName === "seq") {
			entry = await createInnerSeq(child, path, read);
		}
		if (entry) {
			// Entries are awaited one after another, so the children keep the order of the
			// document.
			children.push(entry);
		}
	}
	return {
		...NodeDataUtils.createXmlElementNodeData(element),
		childNodes: children,
		children,
		textRef: element.getAttributeNS(XmlNamespace.EPUB, "textref"),
	};
}

async function createInnerSeq(
	element: Element,
	path: string,
	read: { pars: number },
): Promise<IEpubMediaOverlaySeq | null> {
	// Only a warning, since the clips inside can be used without it. The body never comes through
	// here and needs no such attribute.
	if (!element.getAttributeNS(XmlNamespace.EPUB, "textref")) {
		Logger.logWarning(createError(`${path} seq element missing textref attribute`));
	}
	const seq = await createSeq(element, path, read);
	// Checked after the descent, so emptiness moves upwards: a seq that holds nothing but empty
	// seqs is dropped as well.
	if (seq.children.length === 0) {
		Logger.logWarning(createError(`${path}: seq element doesn't have any valid seq or par children`));
		return null;
	}
	return seq;
}

/**
 * Looks at direct children only. When there are several of a kind the last one decides, and a last
 * one without a src leaves nothing of that kind.
 */
function createPar(element: Element, path: string): IEpubMediaOverlayPar | null {
	let text: IEpubMediaOverlayText | null = null;
	let audio: IEpubMediaOverlayAudio | null = null;
	for (const child of Array.from(element.children)) {
		const src = getAttribute(child, "src");
		if (child.localName === "text") {
			text = src ? { ...NodeDataUtils.createXmlElementNodeData(child), src } : null;
		} else if (child.localName === "audio") {
			audio = src ? createAudio(child, src, path) : null;
		}
	}
	// The text is required, the audio is not: a par without a clip stays, with null for its audio.
	if (!text) {
		Logger.logError(createError(`${path}: par element missing valid text child`));
		return null;
	}
	return {
		...NodeDataUtils.createXmlElementNodeData(element),
		audio,
		childNodes: audio ? [text, audio] : [text],
		text,
	};
}

/**
 * A begin that is missing or unreadable becomes 0, the start of the file. An end that is missing
 * or unreadable stays null. With clipBegin "5s" and no clipEnd, the clip runs from 5000 to the
 * end.
 */
function createAudio(element: Element, src: string, path: string): IEpubMediaOverlayAudio {
	return {
		...NodeDataUtils.createXmlElementNodeData(element),
		clipBeginMs: readClockValue(element, "clipBegin", path) ?? 0,
		clipEndMs: readClockValue(element, "clipEnd", path),
		src,
	};
}

function readClockValue(element: Element, attributeName: string, path: string): number | null {
	const value = element.getAttribute(attributeName);
	const milliseconds = value === null ? null : parseSmilClockValue(value);
	// Null has two causes here. A missing attribute is normal and passes silently; only a value
	// that can't be read is worth a warning.
	if (value !== null && milliseconds === null) {
		Logger.logWarning(createError(`${path}: invalid SMIL clock value: ${value}`));
	}
	return milliseconds;
}

function createError(message: string): EpubPublicationError {
	return new EpubPublicationError(EpubPublicationErrorType.INVALID_MEDIA_OVERLAY, message);
}
