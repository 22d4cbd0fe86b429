import { mergeOptions, type OptionsPatch } from "../core/options/mergeOptions.ts";
import type { ContentDocumentFlowMode } from "../core/publication/enumerations.ts";
import type { RendererSpreadMode } from "../core/readingsystem/viewEnumerations.ts";
import type { Dimensions } from "../engine/view/renderableTypes.ts";
import type { IRenderer, IRendererRuntimeHost, RendererRuntime } from "../engine/view/rendererTypes.ts";
import { RendererError, RendererErrorType } from "./RendererError.ts";
import { insertRendererStylesheet } from "./rendererStylesheet.ts";

/** What makes one kind of renderer different from the others. */
export interface RendererKind<Options, Runtime> {
	createDefaultOptions: () => Options;
	flowMode: ContentDocumentFlowMode;
	runtimeClass: abstract new (...given: never[]) => Runtime;
	/** The class's name, which a minifier would change. */
	runtimeName: string;
	spreadMode: RendererSpreadMode;
}

/** Keeps a renderer's options and its live runtimes, in the order of their making. */
export abstract class BaseRenderer<Options extends { name: string }, Runtime extends RendererRuntime>
	implements IRenderer
{
	readonly #kind: RendererKind<Options, Runtime>;
	readonly #runtimes: Runtime[] = [];
	#options: Options;

	constructor(kind: RendererKind<Options, Runtime>, options?: OptionsPatch<Options>) {
		insertRendererStylesheet();
		this.#kind = kind;
		this.#options = mergeOptions(options, kind.createDefaultOptions());
	}

	protected abstract buildRuntime(host: IRendererRuntimeHost): Runtime;
	protected abstract passOptions(runtime: Runtime, options: Options): void;
	/** The size that a runtime gives its pages; for a book, the size of the open book. */
	protected abstract getPageSize(
		readerViewDimensions: Dimensions,
		preferredPageAspectRatio: number,
		allFixedLayout: boolean,
	): Dimensions;

	createRuntime(host: IRendererRuntimeHost): Runtime {
		const runtime = this.buildRuntime(host);
		this.#runtimes.push(runtime);
		return runtime;
	}

	destroyRuntime(runtime: RendererRuntime): void {
		const { runtimeClass, runtimeName } = this.#kind;
		if (!(runtime instanceof runtimeClass)) {
			throw new RendererError(RendererErrorType.RUNTIME_INSTANCE_TYPE_MISMATCH, `Expected a ${runtimeName}`);
		}
		const index = this.#runtimes.indexOf(runtime);
		if (index >= 0) {
			this.#runtimes.splice(index, 1);
		}
		runtime.destroy();
	}

	getName(): string {
		return this.#options.name;
	}

	getOptions(): Options {
		return this.#options;
	}

	getSpreadMode(): RendererSpreadMode {
		return this.#kind.spreadMode;
	}

	getSupportedFlowModes(): readonly ContentDocumentFlowMode[] {
		return [this.#kind.flowMode];
	}

	getVisiblePagesArea(
		readerViewDimensions: Dimensions,
		preferredPageAspectRatio: number,
		allFixedLayout: boolean,
	): number {
		const { width, height } = this.getPageSize(
			readerViewDimensions,
			preferredPageAspectRatio,
			allFixedLayout,
		);
		return width * height;
	}

	/** A key given as `undefined` goes back to its default. */
	setOptions(options: OptionsPatch<Options>): void {
		const { createDefaultOptions } = this.#kind;
		this.#options = mergeOptions(mergeOptions(options, this.#options, true), createDefaultOptions());
		const runtime = this.#runtimes[this.#runtimes.length - 1];
		if (runtime) {
			this.passOptions(runtime, this.#options);
		}
	}

	protected getPageSizeFor(host: IRendererRuntimeHost): Dimensions {
		return this.getPageSize(
			host.getReaderViewDimensions(),
			host.getPreferredPageAspectRatio(),
			host.getReaderDocuments().every((document) => !document.isReflowable()),
		);
	}
}
