/*
 * Keeps three sets of classes in step with reading aloud: one on the active element, one on its
 * ancestors, and one on the root element while playing. Document, target and paused state may
 * arrive in any order, since each is remembered and applied once a document is there. After
 * `destroy` the document is gone and no call changes any classes.
 */
import { classListOf, elementById, isElement, parentOf, rootOf } from "../../../core/dom/documentMembers.ts";
import type { IMediaOverlayHighlighter } from "../../contracts.ts";
import {
	getTargetElementId,
	type MediaOverlayClasses,
	type MediaOverlayElementTarget,
	splitClasses,
} from "./mediaOverlayMarks.ts";

/** Marks what is read aloud with the classes that the book's stylesheets know. */
export class MediaOverlayElementHighlighter implements IMediaOverlayHighlighter {
	readonly #activeClasses: readonly string[];
	readonly #playbackClasses: readonly string[];
	readonly #ancestorClasses: readonly string[];
	#document: Document | null = null;
	#target: MediaOverlayElementTarget | null = null;
	#activeElement: Element | null = null;
	#ancestors: readonly Element[] = [];
	#isPlaying = false;
	#isDestroyed = false;

	constructor({ active, playback, ancestor }: MediaOverlayClasses) {
		this.#activeClasses = splitClasses(active);
		this.#playbackClasses = splitClasses(playback);
		this.#ancestorClasses = splitClasses(ancestor ?? "");
	}

	/** Null when the document is taken down. It is left as it is. */
	setDocument(document: Document | null): void {
		if (this.#isDestroyed || document === this.#document) {
			return;
		}
		this.#document = document;
		// Elements of the former document are forgotten, so that the target is looked up afresh by
		// its id in the new one.
		this.#activeElement = null;
		this.#ancestors = [];
		this.#updatePlaybackClass();
		if (this.#target) {
			this.#applyTarget();
		}
	}

	setActiveSegment(target: MediaOverlayElementTarget | null): void {
		// Targets are compared by identity. Another object for the same element gets through, but
		// `#applyTarget` then finds nothing to change.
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
		for (const name of this.#playbackClasses) {
			// The second argument forces the state, so repeated calls don't flip the class.
			root?.classList.toggle(name, this.#isPlaying);
		}
	}

	#applyTarget(): void {
		if (!this.#document) {
			return;
		}
		const id = getTargetElementId(this.#target);
		// Without an id, or with one that this document lacks, the element is null and the former
		// marks are taken off.
		const element = id ? elementById(this.#document, id) : null;
		if (element !== this.#activeElement) {
			if (this.#activeElement) {
				classListOf(this.#activeElement).remove(...this.#activeClasses);
			}
			if (element) {
				classListOf(element).add(...this.#activeClasses);
			}
			this.#activeElement = element;
		}
		if (this.#ancestorClasses.length > 0) {
			this.#markAncestors(element);
		}
	}

	#markAncestors(element: Element | null): void {
		const ancestors = element ? ancestorsOf(element) : [];
		// Only the difference is touched. Going from a paragraph in one section to one in the
		// next, the first section loses the classes and the second gains them, while body and root
		// keep theirs.
		for (const former of this.#ancestors) {
			if (!ancestors.includes(former)) {
				classListOf(former).remove(...this.#ancestorClasses);
			}
		}
		for (const ancestor of ancestors) {
			if (!this.#ancestors.includes(ancestor)) {
				classListOf(ancestor).add(...this.#ancestorClasses);
			}
		}
		this.#ancestors = ancestors;
	}
}

function ancestorsOf(element: Element): Element[] {
	const ancestors: Element[] = [];
	// Nearest first, up to and including the root element; the document node above it is no
	// element and ends the walk.
	for (let parent = parentOf(element); parent && isElement(parent); parent = parentOf(parent)) {
		ancestors.push(parent);
	}
	return ancestors;
}
