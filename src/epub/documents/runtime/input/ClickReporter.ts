import {
	bodyOf,
	createHtmlElement,
	createText,
	insertNode,
	isElement,
	removeNode,
	rootOf,
} from "../../../../core/dom/documentMembers.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import { addIosClickListeners } from "../../../../engine/input/iosClickWorkaround.ts";
import { copyMousePosition } from "../../../../engine/input/PointerTracking.ts";
import { findLinkHref, findPlatformLink } from "../../behaviours/linkTargets.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import { getAppleSystemVersion } from "../appleSystem.ts";
import type { HostChannel } from "../HostChannel.ts";
import { showHash } from "../platform/locationShim.ts";
import { appendToHead } from "../stylesheets.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";
import { createWindowFields, getNodePosition } from "./eventFields.ts";

/** Tells of clicks. Where links lead is for the reader page to decide. */
export class ClickReporter {
	readonly #interceptor: DocumentEventInterceptor;
	readonly #host: HostChannel;
	#isShown = false;

	constructor(interceptor: DocumentEventInterceptor, host: HostChannel) {
		this.#interceptor = interceptor;
		this.#host = host;
		for (const type of ["click", "dblclick"] as const) {
			interceptor.addHandler(type, (event) => this.#handle(type, event as MouseEvent));
		}
		// The middle button opens links in windows of their own, which no sandbox holds.
		interceptor.addHandler("auxclick", (event) => findLinkedElement(event) && event.preventDefault());
		const root = rootOf(document);
		if (root && getAppleSystemVersion() !== null) {
			interceptor.runUnobserved(() => root.addEventListener("click", () => {}));
		}
	}

	/** From now on clicks are reported. Links lead nowhere before that either. */
	show(): void {
		this.#isShown = true;
		const body = bodyOf(document);
		const systemVersion = getAppleSystemVersion();
		if (body && systemVersion !== null) {
			this.#interceptor.runUnobserved(() => addIosClickListeners(body, systemVersion));
		}
	}

	#handle(engineEventType: "click" | "dblclick", event: MouseEvent): void {
		const href = event.defaultPrevented ? "" : takeLink(event);
		if (this.#isShown) {
			this.#host.notify({
				type: IFrameMessageType.MOUSE_EVENT,
				engineEventType,
				engineEventDef: {
					...copyMousePosition(event),
					isTrusted: event.isTrusted,
					...createWindowFields(event, this.#interceptor),
					...getNodePosition(event.target),
					defaultPrevented: event.defaultPrevented,
					href,
					nodeData: this.#interceptor.getNodeData(event),
				},
			});
		}
	}
}

/** The first in a link of those that were hit. Outside of a shadow root, nobody sees the links in it as targets. */
function findLinkedElement(event: Event): Element | undefined {
	return [...event.composedPath(), event.target].find(
		(target): target is Element =>
			target instanceof Node && isElement(target) && findPlatformLink(target) !== null,
	);
}

/** Keeps the frame from following the link that was hit, and gives its target. */
function takeLink(event: Event): string {
	const element = findLinkedElement(event);
	if (!element) {
		return "";
	}
	event.preventDefault();
	const link = findPlatformLink(element) ?? "";
	if (urlScheme(link) === "javascript") {
		runScriptLink(link);
		return "";
	}
	if (link.startsWith("#")) {
		showHash(link);
	}
	return findLinkHref(element) ?? "";
}

/** Browsers don't run them in sandboxed frames. */
function runScriptLink(link: string): void {
	const script = createHtmlElement(document, "script");
	insertNode(script, createText(document, decode(link.replace(/^[^:]*:/, ""))), null);
	appendToHead(script);
	removeNode(script);
}

/** Many authors write "%" as it is. */
function decode(text: string): string {
	try {
		return decodeURIComponent(text);
	} catch {
		return text;
	}
}
