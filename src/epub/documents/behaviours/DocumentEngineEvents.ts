import { isElement, parentOf } from "../../../core/dom/documentMembers.ts";
import {
	EngineEventTargetNodeUtils,
	type EventTargetXmlElementNodeData,
} from "../../../core/dom/EngineEventTargetNodeUtils.ts";
import { EngineEventTargetFrameworkComponent } from "../../../core/readingsystem/engineEventEnumerations.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import type { EngineEventTarget } from "../../../engine/events/EngineEventTarget.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubLocatorContext } from "../../contracts.ts";
import { documentStart, domPositionBeforeNode } from "../dom/domPositions.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** What the behaviours of one shown document need to tell the engine of it. */
export class DocumentEngineEvents {
	readonly processedDocument: IProcessedDocument;
	readonly locatorContext: IEpubLocatorContext;
	readonly context: IRenderableDocumentContext;

	constructor(processedDocument: IProcessedDocument, locatorContext: IEpubLocatorContext) {
		this.processedDocument = processedDocument;
		this.locatorContext = locatorContext;
		this.context = processedDocument.getContext();
	}

	/** Null for anything but an element of the document. */
	createLocation(target: EventTarget | null): IContentLocation | null {
		const element = toElement(target);
		if (!element || !parentOf(element)) {
			return null;
		}
		return this.locatorContext.createContentLocationFromPreparedDom(
			domPositionBeforeNode(element) ?? documentStart,
			null,
			this.processedDocument,
		);
	}

	createTarget(target: EventTarget | null, contentLocation: IContentLocation | null): EngineEventTarget {
		return new DocumentEventTarget(toElement(target), contentLocation, this.processedDocument.getMediaType());
	}
}

/** Copies the element's ancestors only when somebody reads them: a pointer may move a hundred times a second. */
class DocumentEventTarget implements EngineEventTarget {
	readonly frameworkComponent = EngineEventTargetFrameworkComponent.READER_DOCUMENT;
	readonly contentLocation: IContentLocation | null;
	readonly mediaType: string;
	readonly #element: Element | null;
	#nodeData: EventTargetXmlElementNodeData | null | undefined;

	constructor(element: Element | null, contentLocation: IContentLocation | null, mediaType: string) {
		this.#element = element;
		this.contentLocation = contentLocation;
		this.mediaType = mediaType;
	}

	get nodeData(): EventTargetXmlElementNodeData | null {
		this.#nodeData ??= EngineEventTargetNodeUtils.createEventTargetXmlElementNodeData(this.#element);
		return this.#nodeData;
	}
}

/** What is aimed at is a node or a window, and no instance of this window's classes. */
export function toElement(target: EventTarget | null): Element | null {
	const isWindow = (target as Partial<Window> | null)?.window === target;
	return !isWindow && isElement(target as Node | null) ? (target as Element) : null;
}
