/*
 * Fixes the flow mode to paginated for the base renderer and leaves the choice of runtime to a
 * class handed in with the kind. The constructor keeps that class, and buildRuntime later
 * instantiates it with the host, the current options and the page size worked out for that host.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { ContentDocumentFlowMode } from "../../core/publication/enumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { BaseRenderer, type RendererKind } from "../BaseRenderer.ts";
import type { IRendererOptions } from "../rendererOptions.ts";
import type { PagedRendererRuntime } from "./PagedRendererRuntime.ts";

interface PagedRendererKind<Options, Runtime> extends Omit<RendererKind<Options, Runtime>, "flowMode"> {
	runtimeClass: new (host: IRendererRuntimeHost, options: Options, pageSize: Dimensions) => Runtime;
}

/** A renderer that turns pages, each kind with a runtime of its own. */
export abstract class PagedRenderer<
	Options extends IRendererOptions,
	Runtime extends PagedRendererRuntime<Options>,
> extends BaseRenderer<Options, Runtime> {
	readonly #runtimeClass: PagedRendererKind<Options, Runtime>["runtimeClass"];

	constructor(kind: PagedRendererKind<Options, Runtime>, options?: OptionsPatch<Options>) {
		// The flow mode comes after the spread, so it wins even if the object passed in carries
		// one.
		super({ ...kind, flowMode: ContentDocumentFlowMode.PAGINATED }, options);
		this.#runtimeClass = kind.runtimeClass;
	}

	protected override buildRuntime(host: IRendererRuntimeHost): Runtime {
		return new this.#runtimeClass(host, this.getOptions(), this.getPageSizeFor(host));
	}
}
