/*
 * Holds the state of one annotation: its origin, custom data, options, current location and
 * whether it lies in the visible range. It doesn't look for its place; the location is set and
 * forgotten from outside, and the visible range is passed in for comparison. Changed options are
 * reported to the owner, and entering or leaving the visible range is announced on the engine's
 * event bus.
 */
import { Locator } from "../../core/locators/Locator.ts";
import { copyOptions } from "../../core/options/mergeOptions.ts";
import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
	IReaderViewAnnotationOptions,
} from "../contracts/annotations.ts";
import type { AnyLocation, IContentLocation, IUnresolvedContentLocation } from "../contracts/content.ts";
import type { LocatorInput } from "../contracts/publication.ts";
import { ReaderViewAnnotationEngineEvent } from "../events/annotationEvents.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import { defaultAnnotationOptions, replaceOptions } from "./annotationOptions.ts";
import { PointerPresence } from "./PointerPresence.ts";

/** Of all layers, since elements carry it. */
let nextId = 0;

/** What the annotations of a layer share. */
export interface AnnotationOwner {
	readonly layer: IReaderViewAnnotationLayer;
	/** The record itself, which is replaced and never changed. */
	getDefaultOptions(): IReaderViewAnnotationOptions;
	/**
	 * Called at the end of setOptions(), when getCurrentOptions() already returns the new record.
	 */
	onOptionsChanged(annotation: ReaderViewAnnotation): void;
}

/** What stands here beyond the interface is for the annotation's layer. */
export class ReaderViewAnnotation implements IReaderViewAnnotation {
	readonly pointerPresence = new PointerPresence();
	/**
	 * Ids grow with each annotation and aren't given out again, so page layers can stack drawings
	 * by them, the latest on top.
	 */
	readonly #id = nextId++;
	readonly #owner: AnnotationOwner;
	/**
	 * What the annotation was created with, until getCreationLocator() puts the plain locator
	 * input in its place.
	 */
	#origin: AnyLocation | LocatorInput;
	#customData: unknown;
	#options: IReaderViewAnnotationOptions;
	#hasCustomizedOptions = false;
	#location: IContentLocation | IUnresolvedContentLocation | null = null;
	#isIntersectingVisibleRange = false;
	#destroyed = false;

	constructor(owner: AnnotationOwner, origin: AnyLocation | LocatorInput, customData: unknown) {
		this.#owner = owner;
		this.#origin = origin;
		this.#customData = customData;
		this.#options = owner.getDefaultOptions();
	}

	getAnnotationLayer(): IReaderViewAnnotationLayer {
		return this.#owner.layer;
	}

	getCustomData(): unknown {
		return this.#customData;
	}

	getId(): number {
		return this.#id;
	}

	getLocator(): Locator | null {
		return this.#location?.getLocator() ?? null;
	}

	/**
	 * A copy, since the default record is shared by the annotations without options of their own.
	 */
	getOptions(): IReaderViewAnnotationOptions {
		return copyOptions(this.#options);
	}

	hasCustomizedStyleOptions(): boolean {
		return this.#hasCustomizedOptions;
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	isIntersectingVisibleRange(): boolean {
		return this.#isIntersectingVisibleRange;
	}

	setCustomData(customData: unknown): void {
		this.#customData = customData;
	}

	/**
	 * Null returns to the layer's defaults. Any object counts as customizing, even an empty one,
	 * and the annotation then no longer follows changes of those defaults.
	 */
	setOptions(options: Partial<IReaderViewAnnotationOptions> | null): void {
		this.#hasCustomizedOptions = Boolean(options);
		this.#options = options
			? replaceOptions(options, this.#options, defaultAnnotationOptions)
			: this.#owner.getDefaultOptions();
		this.#owner.onOptionsChanged(this);
	}

	/** Without a copy, for drawing. */
	getCurrentOptions(): IReaderViewAnnotationOptions {
		return this.#options;
	}

	/** Good for any publication. Worked out when it is needed: the locators of thousands of search hits take time. */
	getCreationLocator(): LocatorInput {
		// Stored back, so that a location is converted only once.
		this.#origin = toLocatorInput(this.#origin);
		return this.#origin;
	}

	/** Null unless the place is known exactly. */
	getContentLocation(): IContentLocation | null {
		return ReadingSystemUtils.isContentLocation(this.#location) ? this.#location : null;
	}

	getUnresolvedLocation(): IUnresolvedContentLocation | null {
		return ReadingSystemUtils.isUnresolvedContentLocation(this.#location) ? this.#location : null;
	}

	/**
	 * Doesn't compare with the visible range. The layer does so when it hears that the annotation
	 * has an exact place.
	 */
	setLocation(location: IContentLocation | IUnresolvedContentLocation): void {
		this.#location = location;
	}

	forgetLocation(): void {
		this.#location = null;
		// With the location gone, an annotation that was in view is announced as outside.
		this.compareWithVisibleRange(null);
	}

	/**
	 * Sends an event only when the answer changes. Without a range or an exact location the answer
	 * is false, so a new annotation that is still being looked up sends nothing. Once it is
	 * resolved inside the range it sends one "annotationIntersectingVisibleRange".
	 */
	compareWithVisibleRange(visibleRange: IContentLocation | null): void {
		const isIntersecting = (visibleRange && this.getContentLocation()?.intersects(visibleRange)) ?? false;
		if (isIntersecting === this.#isIntersectingVisibleRange) {
			return;
		}
		this.#isIntersectingVisibleRange = isIntersecting;
		const { layer } = this.#owner;
		const readerView = layer.getReaderView();
		const event = new ReaderViewAnnotationEngineEvent(
			isIntersecting ? "annotationIntersectingVisibleRange" : "annotationOutsideVisibleRange",
			{ annotation: this, annotationLayer: layer, readerView },
		);
		readerView.getReadingSystemEngine().getEventBus().emitAsync(event);
	}

	/**
	 * Look-ups under way depend on both steps: one kind asks isDestroyed(), the other checks that
	 * its unresolved location is still the current one.
	 */
	destroy(): void {
		this.forgetLocation();
		this.#destroyed = true;
	}
}

function toLocatorInput(location: AnyLocation | LocatorInput): LocatorInput {
	const locator =
		ReadingSystemUtils.isContentLocation(location) || ReadingSystemUtils.isUnresolvedContentLocation(location)
			? location.getLocator()
			: location;
	// A Locator instance becomes plain data; other input is passed on as it is.
	return locator instanceof Locator ? locator.toJSON() : locator;
}
