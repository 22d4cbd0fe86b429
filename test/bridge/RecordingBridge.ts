import type { INativeBridgeEnvelope } from "../../src/bridge/envelopes.ts";
import { NativeBridge } from "../../src/bridge/NativeBridge.ts";
import { NativeBridgeHolder } from "../../src/bridge/nativeHosts.ts";

/** A bridge without a host: the test reads what was sent, and answers it. */
export class RecordingBridge extends NativeBridge {
	readonly sent: INativeBridgeEnvelope[] = [];
	/** May answer inside the call, as an Android host does. */
	onSend: (envelope: INativeBridgeEnvelope) => void = () => {};

	constructor() {
		super(20000);
	}

	/** Channels made from now on use the new bridge. */
	static install(): RecordingBridge {
		const bridge = new RecordingBridge();
		NativeBridgeHolder.setNativeBridge(bridge);
		return bridge;
	}

	sendEnvelope(envelope: INativeBridgeEnvelope, text = JSON.stringify(envelope)): void {
		const received = JSON.parse(text) as INativeBridgeEnvelope;
		this.sent.push(received);
		this.onSend(received);
	}

	answer(id: number, data: object, type = "RESPONSE_SUCCESS"): void {
		this.handleIncomingEnvelope({ data, id, type });
	}
}
