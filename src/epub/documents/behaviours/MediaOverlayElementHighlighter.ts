import { classListOf, elementById, isElement, parentOf, rootOf } from "../../../core/dom/documentMembers.ts";
import type { IMediaOverlayHighlighter } from "../../contracts.ts";
import {
	getTargetElementId,
	type MediaOverlayClasses,
	type MediaOverlayElementTarget,
} from "./mediaOverlayMarks.ts";

/** Marks what is read aloud with the classes that the book's stylesheets know. */
export class MediaOverlayElementHighlighter implements IMediaOverlayHighlighter {
	readonly #classes: MediaOverlayClasses;
	#document: Document | null = null;
	#target: MediaOverlayElementTarget | null = null;
	#activeElement: Element | null = null;
	#ancestors: readonly Element[] = [];
	#isPlaying = false;
	#isDestroyed = false;

	constructor(classes: MediaOverlayClasses) {
		this.#classes = classes;
	}

	/** Null when the document is taken down. It is left as it is. */
	setDocument(document: Document | null): void {
		if (this.#isDestroyed || document === this.#document) {
			return;
		}
		this.#document = document;
		this.#activeElement = null;
		this.#ancestors = [];
		this.#updatePlaybackClass();
		if (this.#target) {
			this.#applyTarget();
		}
	}

	setActiveSegment(target: MediaOverlayElementTarget | null): void {
		if (!this.#isDestroyed && target !== this.#target) {
			this.#target = target;
			this.#applyTarget();
		}
	}

	setPaused(paused: boolean): void {
		this.#isPlaying = !paused;
		this.#updatePlaybackClass();
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#document = null;
		this.#target = null;
		this.#activeElement = null;
		this.#ancestors = [];
	}

	#updatePlaybackClass(): void {
		const root = this.#document && rootOf(this.#document);
		root?.classList.toggle(this.#classes.playback, this.#isPlaying);
	}

	#applyTarget(): void {
		if (!this.#document) {
			return;
		}
		const id = getTargetElementId(this.#target);
		const element = id ? elementById(this.#document, id) : null;
		if (element !== this.#activeElement) {
			if (this.#activeElement) {
				classListOf(this.#activeElement).remove(this.#classes.active);
			}
			if (element) {
				classListOf(element).add(this.#classes.active);
			}
			this.#activeElement = element;
		}
		if (this.#classes.ancestor) {
			this.#markAncestors(element, this.#classes.ancestor);
		}
	}

	#markAncestors(element: Element | null, ancestorClass: string): void {
		const ancestors = element ? ancestorsOf(element) : [];
		for (const former of this.#ancestors) {
			if (!ancestors.includes(former)) {
				classListOf(former).remove(ancestorClass);
			}
		}
		for (const ancestor of ancestors) {
			if (!this.#ancestors.includes(ancestor)) {
				classListOf(ancestor).add(ancestorClass);
			}
		}
		this.#ancestors = ancestors;
	}
}

function ancestorsOf(element: Element): Element[] {
	const ancestors: Element[] = [];
	for (let parent = parentOf(element); parent && isElement(parent); parent = parentOf(parent)) {
		ancestors.push(parent);
	}
	return ancestors;
}
