/*
 * Carries out the host's annotation commands on the reader view and reports clicks, context menus
 * and visibility changes back to it. A layer must be created under a host id before notifications
 * can address it. Commands then go from that id to the layer, and from an annotation id to the
 * annotation. Events take the opposite way: a weak map leads from the engine's annotation object
 * to the host's id, which is sent along with the id of the layer.
 */
import type { IReaderViewAnnotation, IReaderViewAnnotationLayer } from "../engine/contracts/annotations.ts";
import type { LocatorInput } from "../engine/contracts/publication.ts";
import type { ReaderViewAnnotationEngineEvent } from "../engine/events/annotationEvents.ts";
import type { ReaderView } from "../engine/view/ReaderView.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { isRecord, readFlag, readList, readNumber, readOptionalRecord, readRecord } from "./payloadFields.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";

interface HostLayer {
	readonly layer: IReaderViewAnnotationLayer;
	/** By the host's view annotation id. */
	readonly annotations: Map<unknown, IReaderViewAnnotation>;
}

/** The host's annotation layers and annotations, both under ids that the host chooses. */
export class AnnotationLayerChannel extends BridgeChannel {
	readonly #view: Pick<ReaderView, "createAnnotationLayer" | "destroyAnnotationLayer">;
	readonly #layers = new Map<unknown, HostLayer>();
	/**
	 * Serves the annotations of all layers, keyed by the object itself. Entries aren't removed
	 * when an annotation is destroyed; being weak, they don't keep it in memory.
	 */
	readonly #annotationToIdMap = new WeakMap<object, number>();

	constructor(view: Pick<ReaderView, "createAnnotationLayer" | "destroyAnnotationLayer">) {
		super();
		this.#view = view;
	}

	getChannelId(): ChannelId {
		return "ANNOTATION_LAYER";
	}

	/** A layer that had the id before stays in the view, and goes on telling of its annotations. */
	createAnnotationLayer(layerId: number): void {
		const layer = this.#view.createAnnotationLayer(`layer-id-${layerId}`);
		this.#layers.set(layerId, { layer, annotations: new Map() });
		layer.addEngineEventListener("annotationClick", (event) =>
			this.#report(layerId, event, {
				type: "IAnnotationLayerViewAnnotationClickEventNotification",
				clickEvent: event.toJSON(),
			}),
		);
		layer.addEngineEventListener("annotationContextMenu", (event) =>
			this.#report(layerId, event, {
				type: "IAnnotationLayerViewAnnotationContextMenuEventNotification",
				contextMenuEvent: event.toJSON(),
			}),
		);
		// Both events become one message type, told apart by inView:
		// "annotationOutsideVisibleRange" sends false.
		for (const type of ["annotationIntersectingVisibleRange", "annotationOutsideVisibleRange"] as const) {
			layer.addEngineEventListener(type, (event) =>
				this.#report(layerId, event, {
					type: "IAnnotationLayerViewAnnotationInViewNotification",
					inView: type === "annotationIntersectingVisibleRange",
				}),
			);
		}
	}

	destroyAnnotationLayer(layerId: number): void {
		// An unknown id, or one destroyed already, is passed over in silence, whereas
		// getAnnotationLayer throws for it.
		const hostLayer = this.#layers.get(layerId);
		if (hostLayer) {
			this.#layers.delete(layerId);
			this.#view.destroyAnnotationLayer(hostLayer.layer);
		}
	}

	getAnnotationLayer(layerId: number): IReaderViewAnnotationLayer {
		const hostLayer = this.#layers.get(layerId);
		if (!hostLayer) {
			const message = `No ViewAnnotationLayer with id ${layerId}`;
			throw new NativeSdkError("INVALID_VIEW_ANNOTATION_LAYER_ID", message);
		}
		return hostLayer.layer;
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		// The id is looked up as it came, without conversion: a layer created under 3 isn't found
		// under "3". Notifications for a layer that isn't found are dropped before their type is
		// looked at, so they cause no warning either.
		const hostLayer = this.#layers.get(payload.layerId);
		if (!hostLayer) {
			return;
		}
		const { layer, annotations } = hostLayer;
		switch (payload.type) {
			case "IAnnotationLayerCreateViewAnnotationsNotification":
				// Entries that aren't records are dropped here, before ids and locators are taken
				// from the list, so that both keep the same length and order.
				this.#createAnnotations(hostLayer, readList(payload, "viewAnnotationDefs").filter(isRecord));
				break;
			case "IAnnotationLayerDestroyAllViewAnnotationsNotification":
				annotations.clear();
				layer.destroyAllAnnotations();
				break;
			case "IAnnotationLayerDestroyViewAnnotationNotification": {
				const annotation = annotations.get(payload.viewAnnotationId);
				if (annotation) {
					annotations.delete(payload.viewAnnotationId);
					layer.destroyAnnotation(annotation);
				}
				break;
			}
			case "IAnnotationLayerSetDefaultViewAnnotationOptionsNotification":
				layer.setDefaultAnnotationOptions(readRecord(payload, "defaultViewAnnotationOptions"));
				break;
			case "IAnnotationLayerSetViewAnnotationOptionsNotification":
				annotations
					.get(payload.viewAnnotationId)
					?.setOptions(readOptionalRecord(payload, "viewAnnotationOptions"));
				break;
			case "IAnnotationLayerSetLayerOptionsNotification":
				layer.setLayerOptions(readRecord(payload, "layerOptions"));
				break;
			case "IAnnotationLayerSetVisibleNotification":
				layer.setVisible(readFlag(payload, "visible"));
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	#createAnnotations({ layer, annotations }: HostLayer, definitions: readonly object[]): void {
		// Ids are read before the layer is asked for anything, so an exception while reading them
		// leaves no annotation behind without an id.
		const ids = definitions.map((definition) => readNumber(definition, "viewAnnotationId"));
		const created = layer.createAnnotations(
			definitions.map((definition) => (definition as { locator: LocatorInput }).locator),
		);
		// Pairs by position, which relies on the layer answering in the order of the locators: ids
		// 7 and 9 go to the first and second annotation. If an id comes twice, the later
		// annotation takes its place in the map, while events of both still report that id.
		for (const [index, annotation] of created.entries()) {
			const id = ids[index];
			if (id !== undefined) {
				annotations.set(id, annotation);
				this.#annotationToIdMap.set(annotation, id);
			}
		}
	}

	/** Annotations that the engine makes by itself, such as those of a text read aloud, have no id. */
	#report(layerId: number, { annotation }: ReaderViewAnnotationEngineEvent, message: BridgePayload): void {
		const viewAnnotationId = this.#annotationToIdMap.get(annotation);
		if (viewAnnotationId !== undefined) {
			// The ids come after the spread, so they win over fields of the same name in the
			// message.
			this.sendNotification({ ...message, layerId, viewAnnotationId });
		}
	}
}
