// What the reader uses of the library that reads and draws PDFs. Keep it small: every call here must exist in
// the next release too.

import type { StartedWorker } from "./startWorker.ts";

/** Maps page coordinates (in points, y upward) to pixels. */
export interface PdfViewport {
	readonly width: number;
	readonly height: number;
	readonly scale: number;
	clone(options: { scale: number; dontFlip?: boolean }): PdfViewport;
	convertToPdfPoint(x: number, y: number): readonly number[];
	convertToViewportPoint(x: number, y: number): readonly number[];
}

/** A run of text in one font. Line ends and gaps may come as items of their own, without text or with a blank. */
export interface PdfTextItem {
	readonly str: string;
	/** Whether a line ends behind it. */
	readonly hasEOL?: boolean | undefined;
	readonly dir: string;
	readonly fontName: string;
	/** The fifth and sixth number are the place where the text begins. */
	readonly transform: readonly number[];
	readonly width: number;
	readonly height: number;
}

export interface PdfTextStyle {
	/** The generic family that is most like the font. */
	readonly fontFamily?: string | undefined;
	readonly vertical?: boolean | undefined;
}

export interface PdfTextContent {
	readonly items: readonly PdfTextItem[];
	/** By the names of fonts. */
	readonly styles: Readonly<Record<string, PdfTextStyle>>;
}

/** A destination's name, or a list that begins with the reference or the index of a page. */
export type PdfDestination = string | readonly unknown[] | null;

export interface PdfAnnotation {
	readonly annotationType: number;
	/** Two corners, in points. */
	readonly rect: readonly number[];
	readonly dest?: PdfDestination | undefined;
	/** Checked by the library, and absolute. */
	readonly url?: string | undefined;
	/** What stands on the page under a link. */
	readonly overlaidText?: string | undefined;
}

/** The library's number for links. */
export const linkAnnotationType = 2;

export interface PdfRenderTask {
	readonly promise: Promise<void>;
	/** Called with what goes on drawing, now and then. */
	onContinue: ((proceed: () => void) => void) | null;
	cancel(): void;
}

export interface PdfRenderOptions {
	/** Null, or the library asks the canvas for a context of its own. */
	canvas: null;
	canvasContext: CanvasRenderingContext2D;
	viewport: PdfViewport;
	transform: readonly number[];
}

/** The library's page object. */
export interface PdfPageProxy {
	/** The document was closed: what is asked of the page fails. */
	readonly destroyed: boolean;
	/** Counted from 1. */
	readonly pageNumber: number;
	readonly rotate: number;
	readonly userUnit: number;
	/** Two corners of the page, in points. */
	readonly view: readonly number[];
	/** Answers false while the page is being drawn; the library then cleans up afterwards. */
	cleanup(): boolean;
	getAnnotations(options: { intent: "display" }): Promise<readonly PdfAnnotation[]>;
	getTextContent(): Promise<PdfTextContent>;
	getViewport(options: { scale: number }): PdfViewport;
	render(options: PdfRenderOptions): PdfRenderTask;
}

export interface PdfOutlineEntry {
	readonly title: string;
	readonly dest: PdfDestination;
	readonly items?: readonly PdfOutlineEntry[] | undefined;
}

/** The library's document object. */
export interface PdfDocumentProxy {
	readonly fingerprints: readonly (string | null)[];
	readonly numPages: number;
	/** Null for a name that the document doesn't know. */
	getDestination(name: string): Promise<readonly unknown[] | null>;
	getMetadata(): Promise<{ info: object }>;
	getOutline(): Promise<readonly PdfOutlineEntry[] | null>;
	getPage(pageNumber: number): Promise<PdfPageProxy>;
	getPageIndex(reference: object): Promise<number>;
	getViewerPreferences(): Promise<object | null>;
}

export interface PdfOpenOptions {
	/** In bytes. */
	size: number;
	password: string | null;
	/** Asks for bytes, `end` exclusive. The library takes over the buffer it is given, and never asks again. */
	requestRange(start: number, end: number, deliver: (bytes: Uint8Array) => void): void;
}

export interface PdfOpening {
	readonly document: Promise<PdfDocumentProxy>;
	/** Ends the document and its worker. */
	destroy(): void;
}

export interface PdfTextLayerOptions {
	textContent: ReadableStream<PdfTextContent>;
	container: HTMLElement;
	viewport: PdfViewport;
}

export interface PdfTextLayerTask {
	readonly promise: Promise<void>;
	/** The promise then fails. */
	cancel(): void;
}

export interface PdfLibrary {
	openDocument(options: PdfOpenOptions): PdfOpening;
	renderTextLayer(options: PdfTextLayerOptions): PdfTextLayerTask;
}

declare global {
	interface Window {
		/** Set by the script that brings the library. */
		lumestraPdfLibrary?: PdfLibrary;
		/** Gives a worker for one document. Set by the script that is loaded before. */
		lumestraTakePdfWorker?: () => StartedWorker;
		/** Scripts that hold one file each put it here, as base64. */
		lumestraPdfFiles?: Record<string, string | undefined>;
	}
}
