import {
	EngineEventTargetFrameworkComponent,
	type ReaderDocumentEventState,
} from "../../core/readingsystem/engineEventEnumerations.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import {
	PublicationMediaElementEngineEvent,
	type PublicationMediaElementEngineEventType,
	type PublicationMediaElementState,
} from "./documentEvents.ts";
import type { EngineEventTarget } from "./EngineEventTarget.ts";
import {
	type IEngineEventMediaResource,
	KeyboardEngineEvent,
	type KeyboardModifiers,
} from "./inputEvents.ts";
import { readKeyboardModifiers } from "./keyboardModifiers.ts";

const annotationLayerClass = "lumestra-reader-view-annotation-layer";

type DispatcherModel = Pick<
	IReaderViewModel,
	"emit" | "getCurrentRuntimeEntry" | "getHostElement" | "getReaderView"
>;

/** Turns keyboard and media events of the reader page and of documents into events of one reader view. */
export class EngineEventDispatcher {
	readonly #model: DispatcherModel;
	readonly #pageDocument = document;

	constructor(model: DispatcherModel) {
		this.#model = model;
	}

	/**
	 * Takes "keydown" and "keyup"; others are ignored. Documents in frames of another origin pass the modifiers
	 * they measured, since an event rebuilt from a message can't answer for them.
	 */
	dispatchKeyboardEvent(
		domEvent: KeyboardEvent,
		target: EngineEventTarget | null,
		readerDocumentEventState: ReaderDocumentEventState,
		userGenerated: boolean,
		modifiers: KeyboardModifiers = readKeyboardModifiers(domEvent),
	): void {
		const { type } = domEvent;
		if (type !== "keydown" && type !== "keyup") {
			return;
		}
		const { code, isComposing, isTrusted, key, keyCode, location, repeat } = domEvent;
		const event = new KeyboardEngineEvent(
			type,
			{
				cancelable: true,
				code,
				isComposing,
				isTrusted,
				key,
				keyCode,
				location,
				modifiers,
				readerDocumentEventState,
				readerView: this.#model.getReaderView(),
				repeated: repeat,
				target,
				userGenerated,
			},
			this.#isOfReaderPage(domEvent) ? domEvent : null,
		);
		this.#model.emit(event);
	}

	dispatchMediaElementEvent(
		type: PublicationMediaElementEngineEventType,
		state: PublicationMediaElementState,
		mediaResource: IEngineEventMediaResource,
		target: EngineEventTarget,
	): void {
		const event = new PublicationMediaElementEngineEvent(type, {
			currentTimeMs: Math.round(state.currentTimeMs),
			// Not known before the medium has loaded, and endless for a live one: hosts read a number.
			durationMs: Number.isFinite(state.durationMs) ? Math.round(state.durationMs) : 0,
			mediaResource,
			paused: state.paused,
			readerView: this.#model.getReaderView(),
			ready: state.ready,
			target,
		});
		this.#model.emit(event);
	}

	/** Describes a node of the reader page itself. */
	getEngineEventTargetForTopFrameEvent(node: EventTarget | null): EngineEventTarget {
		const host = this.#model.getHostElement();
		const element = host && node instanceof Element ? node : null;
		const page = element && this.#model.getCurrentRuntimeEntry()?.runtime.getRenderablePageByElement(element);
		let frameworkComponent: EngineEventTargetFrameworkComponent =
			EngineEventTargetFrameworkComponent.APP_WINDOW;
		if (page) {
			const layer = element.closest(`.${annotationLayerClass}`);
			frameworkComponent =
				layer && host?.contains(layer)
					? EngineEventTargetFrameworkComponent.READER_VIEW_ANNOTATION
					: EngineEventTargetFrameworkComponent.READER_DOCUMENT;
		} else if (element && host?.contains(element)) {
			frameworkComponent = EngineEventTargetFrameworkComponent.READER_VIEW;
		}
		return {
			contentLocation: page?.getStartContentLocation() ?? null,
			frameworkComponent,
			mediaType: "",
			nodeData: null,
		};
	}

	/** Events from frames can't be prevented through an engine event: their documents handled them already. */
	#isOfReaderPage({ target }: Event): boolean {
		return (
			target === this.#pageDocument ||
			target === this.#pageDocument.defaultView ||
			(target instanceof Node && target.ownerDocument === this.#pageDocument)
		);
	}
}
