/*
 * Sends the host one message for each keydown or keyup that the interceptor hands over, with the
 * place of the target and the state of the modifiers. Repeated and composing keys are sent as
 * well, marked by their flags.
 */
import { readKeyboardModifiers } from "../../../../engine/events/keyboardModifiers.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";
import { getNodePosition } from "./eventFields.ts";

/** Tells of keys. */
export function reportKeys(interceptor: DocumentEventInterceptor, host: HostChannel): void {
	for (const engineEventType of ["keydown", "keyup"] as const) {
		interceptor.addHandler(engineEventType, (event) => {
			// Fields such as code and key are getters on the event's prototype, which spreading
			// the event would miss, so they are read by name.
			const { code, defaultPrevented, isComposing, isTrusted, key, keyCode, location, repeat } =
				event as KeyboardEvent;
			host.notify({
				type: IFrameMessageType.KEYBOARD_EVENT,
				engineEventType,
				engineEventDef: {
					...getNodePosition(event.target),
					code,
					defaultPrevented,
					isComposing,
					isTrusted,
					key,
					keyCode,
					location,
					modifiers: readKeyboardModifiers(event as KeyboardEvent),
					nodeData: interceptor.getNodeData(event),
					processedByDocument: interceptor.isProcessed(event),
					repeat,
				},
			});
		});
	}
}
