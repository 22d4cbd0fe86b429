/*
 * Shared ground for renderers: a subclass supplies a kind, a way to build runtimes and a page size
 * calculation, and the base class does the bookkeeping around them. Options are completed from the
 * kind's defaults on construction and again on each change, which is then passed to the newest
 * runtime. Page sizes come from one rule, built from the current options, whether a caller asks
 * for the visible area or a subclass asks on behalf of a host.
 */
import { mergeOptions, type OptionsPatch } from "../core/options/mergeOptions.ts";
import { ContentDocumentFlowMode } from "../core/publication/enumerations.ts";
import type { RendererSpreadMode } from "../core/readingsystem/viewEnumerations.ts";
import { insertStylesheet } from "../engine/support/insertStylesheet.ts";
import type { Dimensions } from "../engine/view/renderableTypes.ts";
import type { IRenderer, IRendererRuntimeHost, RendererRuntime } from "../engine/view/rendererTypes.ts";
import type { PageFitRule } from "./pageFit.ts";
import { RendererError, RendererErrorType } from "./RendererError.ts";
import { rendererStylesheet } from "./rendererStylesheet.ts";

/** What makes one kind of renderer different from the others. */
export interface RendererKind<Options, Runtime> {
	createDefaultOptions: () => Options;
	flowMode: ContentDocumentFlowMode;
	/**
	 * Serves only for an `instanceof` check, so abstract classes and constructors with parameters
	 * of their own fit too.
	 */
	runtimeClass: abstract new (...given: never[]) => Runtime;
	/** The class's name, which a minifier would change. */
	runtimeName: string;
	spreadMode: RendererSpreadMode;
}

/** Keeps a renderer's options and its live runtimes, in the order of their making. */
export abstract class BaseRenderer<
	Options extends { ignoreAspectRatio: boolean; name: string },
	Runtime extends RendererRuntime & { setOptions(options: Options): void },
> implements IRenderer
{
	readonly #kind: RendererKind<Options, Runtime>;
	readonly #runtimes: Runtime[] = [];
	#options: Options;

	constructor(kind: RendererKind<Options, Runtime>, options?: OptionsPatch<Options>) {
		insertStylesheet(rendererStylesheet);
		this.#kind = kind;
		this.#options = mergeOptions(options, kind.createDefaultOptions());
	}

	protected abstract buildRuntime(host: IRendererRuntimeHost): Runtime;
	/** The size that a runtime gives its pages; for a book, the size of the open book. */
	protected abstract getPageSize(readerViewDimensions: Dimensions, rule: PageFitRule): Dimensions;

	createRuntime(host: IRendererRuntimeHost): Runtime {
		const runtime = this.buildRuntime(host);
		// Listed only once it is built: if `buildRuntime` throws, the list stays as it was.
		this.#runtimes.push(runtime);
		return runtime;
	}

	destroyRuntime(runtime: RendererRuntime): void {
		const { runtimeClass, runtimeName } = this.#kind;
		if (!(runtime instanceof runtimeClass)) {
			throw new RendererError(RendererErrorType.RUNTIME_INSTANCE_TYPE_MISMATCH, `Expected a ${runtimeName}`);
		}
		const index = this.#runtimes.indexOf(runtime);
		// Without this check, an index of -1 would make `splice` remove the newest runtime, the
		// one that `setOptions` updates. A runtime that isn't listed is still destroyed.
		if (index >= 0) {
			this.#runtimes.splice(index, 1);
		}
		runtime.destroy();
	}

	getName(): string {
		return this.#options.name;
	}

	getOptions(): Options {
		// The held object itself, not a copy: changing it would bypass the merge with the defaults
		// and the runtime's `setOptions`.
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
		const rule = this.#createPageFitRule(preferredPageAspectRatio, allFixedLayout);
		const { width, height } = this.getPageSize(readerViewDimensions, rule);
		return width * height;
	}

	/** Scrolled documents take the height of a page from it, even where they fill the view. */
	usesPageAspectRatio(allFixedLayout: boolean): boolean {
		const isPaginated = this.#kind.flowMode === ContentDocumentFlowMode.PAGINATED;
		return allFixedLayout || !isPaginated || !this.#options.ignoreAspectRatio;
	}

	/** A key given as `undefined` goes back to its default. */
	setOptions(options: OptionsPatch<Options>): void {
		const { createDefaultOptions } = this.#kind;
		// The inner merge lays the patch over the current options, and the outer one fills the
		// keys it left undefined from fresh defaults.
		this.#options = mergeOptions(mergeOptions(options, this.#options, true), createDefaultOptions());
		this.#runtimes[this.#runtimes.length - 1]?.setOptions(this.#options);
	}

	protected getPageSizeFor(host: IRendererRuntimeHost): Dimensions {
		// One reflowable document is enough to make this false; without documents `every` answers
		// true.
		const allFixedLayout = host.getReaderDocuments().every((document) => !document.isReflowable());
		const rule = this.#createPageFitRule(host.getPreferredPageAspectRatio(), allFixedLayout);
		return this.getPageSize(host.getReaderViewDimensions(), rule);
	}

	#createPageFitRule(preferredAspectRatio: number, allFixedLayout: boolean): PageFitRule {
		return { allFixedLayout, ignoreAspectRatio: this.#options.ignoreAspectRatio, preferredAspectRatio };
	}
}
