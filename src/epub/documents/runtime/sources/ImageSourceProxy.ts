import { localNameOf, removeAttribute } from "../../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../../core/logging/logFailure.ts";
import { firstOfSrcset, getPictureUrl, setPictureUrl } from "../../preparation/pictureUrls.ts";
import type { HostChannel } from "../HostChannel.ts";
import { overrideMethod, overrideProperty } from "../platform/memberOverride.ts";
import { fetchImageUrl, isDirectUrl } from "./bookResources.ts";
import { overrideSource, type SourceOverride } from "./overrideSource.ts";
import { SharedUrls, type UrlUse } from "./SharedUrls.ts";

/** Shows the book's pictures in images, posters of videos and images of SVG. Scripts read the sources they set. */
export class ImageSourceProxy {
	readonly #urls: SharedUrls;
	/** What each element was told to show of the book. */
	readonly #uses = new WeakMap<Element, UrlUse>();
	readonly #pending = new WeakMap<Element, Promise<void>>();

	constructor(host: HostChannel) {
		this.#urls = new SharedUrls((source) => fetchImageUrl(host, source));
		const override: SourceOverride = {
			get: (element) => this.#uses.get(element)?.source ?? null,
			set: (element, source) => this.#setSource(element, source),
		};
		overrideSource(HTMLImageElement.prototype, "src", override);
		overrideSource(HTMLVideoElement.prototype, "poster", override);
		overrideProperty(HTMLImageElement.prototype, "complete", {
			get: (image, platform) => !this.#pending.has(image) && platform.get(image),
		});
		this.#overrideSvgSource();
	}

	/** Gives an element that names a file by itself its picture. */
	adopt(element: Element): void {
		const source = getPictureUrl(element) ?? firstOfSrcset(element);
		if (source && !this.#uses.has(element) && this.#setSource(element, source)) {
			// The browser would look there first, and find nothing.
			removeAttribute(element, "srcset");
		}
	}

	assign(element: Element, source: string): void {
		if (!this.#setSource(element, source)) {
			setPictureUrl(element, source);
		}
	}

	/** Settles when the element's picture came from the host, or will not come. */
	async waitForSource(element: Element): Promise<void> {
		await this.#pending.get(element);
	}

	/** False when the platform is to show the source by itself. */
	#setSource(element: Element, source: string | null): boolean {
		const former = this.#uses.get(element);
		if (former) {
			if (source === former.source) {
				return true;
			}
			former.release();
			this.#uses.delete(element);
			this.#pending.delete(element);
		}
		if (!source || source.startsWith("#") || isDirectUrl(source)) {
			return false;
		}
		const url = this.#urls.getLoaded(source);
		const use = this.#urls.use(source);
		this.#uses.set(element, use);
		if (url !== null) {
			setPictureUrl(element, url);
		} else {
			this.#showWhenLoaded(element, use.loading);
		}
		return true;
	}

	#showWhenLoaded(element: Element, loading: Promise<string>): void {
		const isCurrent = () => this.#pending.get(element) === pending;
		const pending = loading.then(
			(url) => {
				if (isCurrent()) {
					this.#pending.delete(element);
					setPictureUrl(element, url);
				}
			},
			(error: unknown) => {
				if (isCurrent()) {
					this.#pending.delete(element);
					// Without a source the element says nothing, and both the layout and the book's scripts wait for it.
					if (localNameOf(element) !== "video") {
						element.dispatchEvent(new Event("error"));
					}
				}
				logFailure(error);
			},
		);
		this.#pending.set(element, pending);
	}

	/** With and without the namespace: older scripts name it, newer ones don't. */
	#overrideSvgSource(): void {
		const { prototype } = SVGImageElement;
		const isMeant = (name: unknown) => /^(?:.*:)?href$/.test(String(name));
		const getSource = (image: Element, name: unknown) =>
			isMeant(name) ? this.#uses.get(image)?.source : undefined;
		const setSource = (image: Element, name: unknown, source: unknown) =>
			isMeant(name) && this.#setSource(image, String(source));
		overrideMethod(
			prototype,
			"getAttribute",
			(image, args, platform) => getSource(image, args[0]) ?? platform(...args),
		);
		overrideMethod(
			prototype,
			"getAttributeNS",
			(image, args, platform) => getSource(image, args[1]) ?? platform(...args),
		);
		overrideMethod(
			prototype,
			"setAttribute",
			(image, args, platform) => setSource(image, args[0], args[1]) || platform(...args),
		);
		overrideMethod(
			prototype,
			"setAttributeNS",
			(image, args, platform) => setSource(image, args[1], args[2]) || platform(...args),
		);
	}
}
