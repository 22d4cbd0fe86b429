/*
 * Builds the runtimes that speak a timeline's text and keeps them in step with the settings held
 * here. The synthesizer, highlight layer and options are handed to a runtime when it is created; a
 * later change of layer or options replaces the stored value first and then goes to the runtimes
 * in the set. A runtime leaves the set when it is destroyed through this renderer, and gets no
 * further updates from then on.
 */
import { copyOptions, mergeOptions } from "../../../core/options/mergeOptions.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IReaderViewAnnotationLayer } from "../../contracts/annotations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../contracts/timelines.ts";
import type { ITtsSynthesizer } from "./ITtsSynthesizer.ts";
import { SyncMediaTtsRuntime } from "./SyncMediaTtsRuntime.ts";
import {
	completeTtsRendererOptions,
	type ISyncMediaTtsContentBlockRendererOptions,
	type PartialTtsRendererOptions,
} from "./ttsRendererOptions.ts";

/** Reads text aloud and highlights it. */
export class SyncMediaTtsContentBlockRenderer implements ISyncMediaObjectRenderer {
	readonly #synthesizer: ITtsSynthesizer;
	readonly #runtimes = new Set<SyncMediaTtsRuntime>();
	#highlightLayer: IReaderViewAnnotationLayer | null;
	#options: ISyncMediaTtsContentBlockRendererOptions;

	constructor(
		synthesizer: ITtsSynthesizer,
		highlightLayer?: IReaderViewAnnotationLayer | null,
		options?: PartialTtsRendererOptions | null,
	) {
		this.#synthesizer = synthesizer;
		this.#highlightLayer = highlightLayer ?? null;
		this.#options = completeTtsRendererOptions(options ?? null);
	}

	/** Throws while another runtime uses the synthesizer. */
	createRuntime(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		runtimeOptions: SyncMediaObjectRendererOptions,
	): SyncMediaTtsRuntime {
		const runtime = new SyncMediaTtsRuntime({
			callbacks,
			highlightLayer: this.#highlightLayer,
			rendererOptions: this.#options,
			runtimeOptions,
			synthesizer: this.#synthesizer,
			timeline,
		});
		// Reached only if the constructor didn't throw, so a runtime that was refused by a busy
		// synthesizer doesn't get into the set.
		this.#runtimes.add(runtime);
		return runtime;
	}

	destroyRuntime(runtime: ISyncMediaObjectRendererRuntime): void {
		// `delete` is true only for a runtime that was in the set, so a second call, or one with
		// another renderer's runtime, does nothing.
		if (this.#runtimes.delete(runtime as SyncMediaTtsRuntime)) {
			runtime.destroy();
		}
	}

	/** A copy. For embedders. */
	getOptions(): ISyncMediaTtsContentBlockRendererOptions {
		return copyOptions(this.#options);
	}

	getSupportedMediaObjectRefType(): SyncMediaObjectRefType {
		return SyncMediaObjectRefType.TTS_CONTENT_BLOCK;
	}

	/** For embedders. */
	getTtsHighlightLayer(): IReaderViewAnnotationLayer | null {
		return this.#highlightLayer;
	}

	/** Keys that are given without a value fall back to their defaults. For embedders. */
	setOptions(options: PartialTtsRendererOptions): void {
		this.#options = completeTtsRendererOptions(mergeOptions(options, this.#options, true));
		for (const runtime of this.#runtimes) {
			// The runtimes get the completed options, the same object that is kept for runtimes
			// made later.
			runtime.setOptions(this.#options);
		}
	}

	/** For embedders. */
	setTtsHighlightLayer(layer: IReaderViewAnnotationLayer | null): void {
		this.#highlightLayer = layer;
		for (const runtime of this.#runtimes) {
			runtime.setTtsHighlightLayer(layer);
		}
	}
}
