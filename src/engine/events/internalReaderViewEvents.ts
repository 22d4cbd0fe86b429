/*
 * Carries news as plain event objects. The first group of types says only that something changed
 * and holds no new value, while the page events also bring along the page concerned.
 */
import { InternalError } from "../../core/errors/InternalError.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import { EngineEvent, type EngineEventData } from "./EngineEvent.ts";

export type InternalReaderViewEventType =
	| "activeNavigationTaskChanged"
	| "activeRendererRuntimeConfigChanged"
	| "navigationRangeResultChanged"
	| "readerViewDocumentsChanged"
	| "readerViewOptionsChanged";

export type RenderablePageInternalEventType = "renderablePageLoaded" | "renderablePageUnloaded";

/** News between the parts of one reader view. Never forwarded, so it has no record for the host. */
export class InternalReaderViewEvent extends EngineEvent {
	constructor(type: InternalReaderViewEventType | RenderablePageInternalEventType) {
		super(type, {});
	}

	override toJSON(): EngineEventData {
		// JSON.stringify() calls toJSON() by itself, so an internal event that ends up in
		// serialised output throws here instead of passing as data.
		throw new InternalError("toJSON() not allowed on internal events.");
	}
}

export class RenderablePageInternalEvent extends InternalReaderViewEvent {
	readonly page: IRenderableDocumentPage;

	constructor(type: RenderablePageInternalEventType, page: IRenderableDocumentPage) {
		super(type);
		this.page = page;
	}
}
