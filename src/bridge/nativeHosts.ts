import { NativeBridgeError, NativeBridgeErrorType } from "./bridgeErrors.ts";
import type { INativeBridgeEnvelope } from "./envelopes.ts";
import { NativeBridge } from "./NativeBridge.ts";

declare global {
	interface Window {
		__lumestraAndroid?: { handleMessage(envelope: string): void };
		__lumestraHandleIncomingMessage?: (envelope: unknown) => void;
		webkit?: { messageHandlers?: { lumestra?: { postMessage(envelope: string): void } } };
	}
}

const defaultRequestTimeoutMs = 20000;

/** Handles incoming envelopes after the host's call, and survives a failing host. */
export class IosNativeBridge extends NativeBridge {
	/** As it was before the console is forwarded to the host: its own failures must not go there. */
	readonly #logError = console.error.bind(console);

	constructor(defaultRequestTimeout: number) {
		super(defaultRequestTimeout);
		window.__lumestraHandleIncomingMessage = (envelope) => {
			Promise.resolve()
				.then(() => this.handleIncomingEnvelope(envelope))
				.catch((error) => console.error(error));
		};
		this.sendBridgeReady();
	}

	static isIosNative(): boolean {
		return Boolean(window.webkit?.messageHandlers?.lumestra);
	}

	sendEnvelope(envelope: INativeBridgeEnvelope, text = JSON.stringify(envelope)): void {
		try {
			window.webkit?.messageHandlers?.lumestra?.postMessage(text);
		} catch (error) {
			this.#logError(error);
		}
	}
}

/** Handles incoming envelopes inside the host's call; failures go to whoever called. */
export class AndroidNativeBridge extends NativeBridge {
	constructor(defaultRequestTimeout: number) {
		super(defaultRequestTimeout);
		window.__lumestraHandleIncomingMessage = (envelope) => this.handleIncomingEnvelope(envelope);
		this.sendBridgeReady();
	}

	static isAndroidNative(): boolean {
		return Boolean(window.__lumestraAndroid);
	}

	sendEnvelope(envelope: INativeBridgeEnvelope, text = JSON.stringify(envelope)): void {
		window.__lumestraAndroid?.handleMessage(text);
	}
}

let nativeBridge: NativeBridge | null = null;

/** The one bridge of the page, made when the first channel asks for it. */
export class NativeBridgeHolder {
	static getInstance(): NativeBridge {
		nativeBridge ??= createNativeBridge();
		return nativeBridge;
	}

	/** Channels made before keep the bridge they have. For embedders. */
	static setNativeBridge(bridge: NativeBridge): void {
		nativeBridge = bridge;
	}
}

function createNativeBridge(): NativeBridge {
	if (AndroidNativeBridge.isAndroidNative()) {
		return new AndroidNativeBridge(defaultRequestTimeoutMs);
	}
	if (IosNativeBridge.isIosNative()) {
		return new IosNativeBridge(defaultRequestTimeoutMs);
	}
	throw new NativeBridgeError(NativeBridgeErrorType.NATIVE_BRIDGE_NOT_AVAILABLE);
}
