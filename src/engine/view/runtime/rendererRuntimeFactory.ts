/*
 * Builds everything one renderer needs to show pages in a view and hands it back as a single
 * entry. The spread mode of the renderer decides which kind of page stream is made, the host joins
 * that stream to a new container element, and the renderer creates its runtime on the host. The
 * entry is returned only after the stream knows its runtime, so a caller gets either a complete
 * entry or an exception.
 */
import type { ReaderViewPageProgressionDirection } from "../../../core/readingsystem/viewEnumerations.ts";
import { RendererSpreadMode } from "../../../core/readingsystem/viewEnumerations.ts";
import { CustomReaderViewContent } from "../CustomReaderViewContent.ts";
import type { PageStream } from "../pages/PageStream.ts";
import { SinglePageStream } from "../pages/SinglePageStream.ts";
import { SpreadPageStream } from "../pages/SpreadPageStream.ts";
import type { IReaderViewModel, RendererRuntimeEntry } from "../readerViewModelTypes.ts";
import type { Dimensions, IRenderableDocumentPage } from "../renderableTypes.ts";
import type { IRenderer } from "../rendererTypes.ts";
import { RendererRuntimeContainer } from "./RendererRuntimeContainer.ts";
import { RendererRuntimeHost } from "./RendererRuntimeHost.ts";

export interface RendererRuntimeSettings {
	contentOnEmptyPage: CustomReaderViewContent | null;
	contentOnLoadError: CustomReaderViewContent | null;
	contentOnLoading: CustomReaderViewContent;
	hostElement: HTMLElement;
	pageAspectRatio: number;
	pageProgressionDirection: ReaderViewPageProgressionDirection;
	readerViewDimensions: Dimensions;
}

/** Makes a renderer's runtime for the view, with all that belongs to it. Nothing is left behind when that fails. */
export function createRendererRuntimeEntry(
	model: IReaderViewModel,
	renderer: IRenderer,
	settings: RendererRuntimeSettings,
): RendererRuntimeEntry {
	const pageStream = createPageStream(model, renderer, settings);
	const container = new RendererRuntimeContainer(settings.hostElement);
	// Comes after the stream and the container because it takes both: the runtime reaches the
	// pages through this host and draws into the container's element.
	const host = new RendererRuntimeHost(model, pageStream, {
		contentOnLoading: settings.contentOnLoading,
		pageProgressionDirection: settings.pageProgressionDirection,
		preferredPageAspectRatio: settings.pageAspectRatio,
		readerViewDimensions: settings.readerViewDimensions,
		readerViewElement: container.element,
	});
	try {
		const runtime = renderer.createRuntime(host);
		// The stream is made before there is a runtime, so it has to be told afterwards.
		pageStream.setRuntime(runtime);
		return { container, host, pageStream, renderer, runtime };
	} catch (error) {
		host.detach();
		pageStream.destroy();
		container.destroy();
		// The caller gets the original error, after the host, stream and container made above are
		// given up.
		throw error;
	}
}

function createPageStream(
	model: IReaderViewModel,
	renderer: IRenderer,
	settings: RendererRuntimeSettings,
): PageStream {
	// Null settings are replaced here, so both kinds of stream receive a content object for either
	// case.
	const contents = {
		emptyPage: settings.contentOnEmptyPage ?? new CustomReaderViewContent(""),
		loadError: settings.contentOnLoadError ?? new CustomReaderViewContent(""),
	};
	const spreadMode = renderer.getSpreadMode();
	return spreadMode === RendererSpreadMode.SINGLE_PAGE
		? new SinglePageStream(model, renderer, contents)
		: new SpreadPageStream(
				model,
				renderer,
				contents,
				spreadMode !== RendererSpreadMode.TWO_PAGES,
				findPageAtReadingPosition(model),
			);
}

/** A place between two pages belongs to the second. */
function findPageAtReadingPosition(model: IReaderViewModel): IRenderableDocumentPage | null {
	const position = model.getReadingPosition();
	// Reversed so that the later page is tested first. With pages A and B visible and a position
	// that both ranges contain, the search meets B before A. Without a position or a matching page
	// the result is null.
	const pages = [...model.getVisiblePages()].reverse();
	return (position && pages.find((page) => page.getRangeContentLocation().contains(position))) ?? null;
}
