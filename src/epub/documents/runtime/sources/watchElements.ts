/*
 * A mutation observer on the root hands added elements to the image and media proxies, gives up
 * players that were removed and shows the backgrounds that styles name. Such an observer doesn't
 * see into shadow trees, so `attachShadow` is wrapped and the shadow roots that it makes get
 * observers of their own.
 */
import { findAll, isElement } from "../../../../core/dom/documentMembers.ts";
import type { HostChannel } from "../HostChannel.ts";
import { overrideMethod } from "../platform/memberOverride.ts";
import { showBackground } from "./backgroundImages.ts";
import type { ImageSourceProxy } from "./ImageSourceProxy.ts";
import type { MediaElementProxy } from "./MediaElementProxy.ts";

const mediaSelector = "audio, video";
const sourceSelector = `img, image, ${mediaSelector}`;

/** Serves the pictures, sounds and films that scripts put into the document, or into elements of their own making. */
export function watchElements(
	root: Element,
	images: ImageSourceProxy,
	media: MediaElementProxy,
	host: HostChannel,
): void {
	watch(root, images, media, host);
	overrideMethod(window.Element.prototype, "attachShadow", (_element, args, platform) => {
		const shadow = platform(...args) as ShadowRoot;
		watch(shadow, images, media, host);
		return shadow;
	});
}

function watch(root: Node, images: ImageSourceProxy, media: MediaElementProxy, host: HostChannel): void {
	new MutationObserver((records) => {
		for (const { addedNodes, removedNodes, target, type } of records) {
			// Only `style` is observed, so this record means a changed inline style. Its node
			// lists are empty, and the loops below do nothing.
			if (type === "attributes") {
				showBackground(target, host);
			}
			// A player that a script moves is reported as removed and then as added, so it is
			// abandoned first and adopted again afterwards.
			for (const node of removedNodes) {
				for (const element of findElements(node, mediaSelector)) {
					media.abandon(element as HTMLMediaElement);
				}
			}
			for (const node of addedNodes) {
				for (const element of findElements(node, sourceSelector)) {
					images.adopt(element);
					if (element instanceof HTMLMediaElement) {
						media.adopt(element);
					}
				}
				for (const element of findElements(node, "[style*='url(']")) {
					showBackground(element, host);
				}
				for (const element of findElements(node, "style")) {
					// A style element has no sheet if it was taken out again before the observer
					// ran.
					for (const rule of (element as HTMLStyleElement).sheet?.cssRules ?? []) {
						showBackground(rule, host);
					}
				}
			}
		}
	}).observe(root, { attributeFilter: ["style"], childList: true, subtree: true });
}

/**
 * Records name only the top of an inserted subtree, so the node itself is tested as well as its
 * descendants. Text and comments give an empty list.
 */
function findElements(node: Node, selector: string): Element[] {
	if (!isElement(node)) {
		return [];
	}
	// Taken from the prototype because a form control named `matches` would hide the method on its
	// form.
	return Element.prototype.matches.call(node, selector)
		? [node, ...findAll(node, selector)]
		: findAll(node, selector);
}
