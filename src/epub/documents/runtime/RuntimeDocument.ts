/*
 * Brings the document to life in three stages. The constructor puts replacements for platform
 * features in place and connects the reporters of input, selection and height; `assemble` fills in
 * styles, body, sources and behaviours; `start` runs the scripts and lets the load events come.
 * The stages must keep this order, since scripts have to find the replacements and the finished
 * body. All stages read the same init record, whose large parts are emptied once used. Messages
 * from the host pass through `handleNotification`, which also hands some of them to the child
 * frames.
 */
import { removeAttribute, rootOf } from "../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { finishUrgentWork, type StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { callBehaviours } from "../behaviours/callBehaviours.ts";
import type { IElementBehaviour } from "../behaviours/ElementBehaviourRegistry.ts";
import { MediaOverlayElementHighlighter } from "../behaviours/MediaOverlayElementHighlighter.ts";
import { createMediaOverlayClasses } from "../behaviours/mediaOverlayMarks.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { giveInkGrounds } from "../night/inkGrounds.ts";
import { loadImage, showsLooseInk } from "../night/looseInk.ts";
import { IFrameMessageType, type InitMessage, type PageNotification } from "../scripted/iframeMessages.ts";
import { HeightReporter } from "../view/HeightReporter.ts";
import { ChildIframes } from "./ChildIframes.ts";
import {
	appendToBody,
	assignSources,
	fixLayout,
	removeRuntimeScript,
	showRoot,
	waitForFonts,
} from "./documentAssembly.ts";
import { createElementBehaviours } from "./elementBehaviours.ts";
import type { HostChannel } from "./HostChannel.ts";
import { restoreInlineHandlers } from "./inlineHandlers.ts";
import { ClickReporter } from "./input/ClickReporter.ts";
import { DocumentEventInterceptor } from "./input/DocumentEventInterceptor.ts";
import { emulateFormSubmission } from "./input/formSubmission.ts";
import { PointerReporter } from "./input/PointerReporter.ts";
import { restrictPlatformActions } from "./input/platformActions.ts";
import { reportKeys } from "./input/reportKeys.ts";
import { SelectionReporter } from "./input/SelectionReporter.ts";
import { installEpubReadingSystem } from "./platform/epubReadingSystem.ts";
import { installRequestShim } from "./platform/IntraPublicationXMLHttpRequest.ts";
import { postponeLoadEvents } from "./platform/loadEvents.ts";
import { installLocationShim } from "./platform/locationShim.ts";
import { PublicationLocalStorage } from "./platform/PublicationLocalStorage.ts";
import { replacePlatformStorage } from "./platform/platformStorage.ts";
import { installWindowShim } from "./platform/windowShim.ts";
import type { RuntimePropertyStore } from "./RuntimePropertyStore.ts";
import { reportContentChange } from "./reportContentChange.ts";
import { runScripts } from "./runScripts.ts";
import { ImageSourceProxy } from "./sources/ImageSourceProxy.ts";
import { MediaElementProxy } from "./sources/MediaElementProxy.ts";
import { installScriptAndStyleSources } from "./sources/textSources.ts";
import { watchElements } from "./sources/watchElements.ts";
import { insertStylesheets } from "./stylesheets.ts";

/** Pictures are looked at so long before the document gets to do something else. */
const sliceMs = 10;

/** The document around this script: put together as the host says, and then run as its author wrote it. */
export class RuntimeDocument {
	readonly #init: InitMessage;
	readonly #host: HostChannel;
	readonly #root: Element;
	readonly #storage: PublicationLocalStorage;
	readonly #media: MediaElementProxy;
	readonly #images: ImageSourceProxy;
	readonly #children: ChildIframes;
	readonly #highlighter: MediaOverlayElementHighlighter;
	readonly #clicks: ClickReporter;
	readonly #pointers: PointerReporter;
	readonly #height: HeightReporter;
	/**
	 * Ends the postponement begun in the constructor; `start` calls it after the scripts.
	 */
	readonly #endLoading: ReturnType<typeof postponeLoadEvents>;
	#behaviours: IElementBehaviour[] = [];
	/**
	 * Already resolved until the sources are assigned, so waiting for it can't hang if that step
	 * fails.
	 */
	#pictures: Promise<unknown> = Promise.resolve();

	/** Puts the reader's own means in the place of those that the sandbox takes from the book's scripts. */
	constructor(init: InitMessage, host: HostChannel, properties: RuntimePropertyStore) {
		const root = rootOf(document);
		if (!root) {
			throw new Error("The document is empty");
		}
		this.#init = init;
		this.#host = host;
		this.#root = root;
		installEpubReadingSystem(init.layoutStyle);
		this.#storage = new PublicationLocalStorage(
			init.publicationLocalStorage,
			init.publicationStorageSizeLimit,
			(key, value) => {
				// A change is told both outwards to the host and inwards to the child frames.
				// `#children` is assigned only further down, so this callback must not run before
				// the constructor gets there.
				const message = { type: IFrameMessageType.STORAGE_CHANGED, key, value };
				host.notify(message);
				this.#children.send(message);
			},
		);
		this.#storage.install();
		replacePlatformStorage(init.publicationStorageSizeLimit);
		// What a child frame stores is applied to this document's storage, too.
		this.#children = new ChildIframes(init, host, ({ key, value }) => this.#storage.applyChange(key, value));
		// The spread makes a shallow copy: fields that `assemble` clears in the init record later
		// keep their values in it.
		installRequestShim({ ...init, host });
		this.#media = new MediaElementProxy(host);
		this.#images = new ImageSourceProxy(host);
		installScriptAndStyleSources(host);
		installWindowShim(host, init);
		installLocationShim(host);
		this.#endLoading = postponeLoadEvents();
		this.#highlighter = new MediaOverlayElementHighlighter(
			createMediaOverlayClasses(
				init.mediaOverlayActiveElementClass,
				init.mediaOverlayPlaybackActiveClass,
				init.mediaOverlayAncestorElementClass,
			),
		);
		this.#highlighter.setDocument(document);

		// The one interceptor is shared by the handlers below, and it gets the property store that
		// the controller keeps up to date.
		const interceptor = new DocumentEventInterceptor(properties);
		restrictPlatformActions(interceptor, init);
		new SelectionReporter(interceptor, host, properties);
		emulateFormSubmission(interceptor);
		this.#pointers = new PointerReporter(interceptor, host, init);
		this.#clicks = new ClickReporter(interceptor, host);
		reportKeys(interceptor, host);
		this.#height = new HeightReporter(root, {
			isAsHighAsContent: init.needsReflowableLayoutFixes,
			onHeight: (height) => host.notify({ type: IFrameMessageType.CONTENT_HEIGHT, height }),
		});
	}

	/** Whatever fails, the reader gets to see the document. */
	async assemble(): Promise<void> {
		const { body, disableScripts, needsReflowableLayoutFixes, styleDefs, transitionStylesheet } = this.#init;
		// The styles and the child frames begin to load here but are awaited only in later steps,
		// so the body is built meanwhile.
		const stylesheets = insertStylesheets(styleDefs);
		const children = this.#children.load();
		// The order counts. The body must be there before sources are assigned, because that step
		// searches the document for elements. Styles are awaited before the root is shown, and
		// fonts after it, as they load only for what is laid out. Layout fixes come after the
		// fonts, since the sizes depend on them.
		const steps: (() => unknown)[] = [
			removeRuntimeScript,
			() => body && appendToBody(body),
			() => {
				// The braces return nothing, so the loop does not wait for the pictures; those who
				// need them await `#pictures`.
				this.#pictures = Promise.all(assignSources(this.#images, this.#media));
			},
			() => disableScripts || restoreInlineHandlers(),
			() => stylesheets,
			() => showRoot(this.#root),
			() => waitForFonts(this.#root),
			() => {
				this.#behaviours = createElementBehaviours(transitionStylesheet);
				callBehaviours(this.#behaviours, "attach");
			},
			() => needsReflowableLayoutFixes && fixLayout(this.#images),
			() => children,
		];
		for (const step of steps) {
			try {
				// Takes plain values as well as promises: a step that is switched off yields
				// something like `false` and passes at once. A failed step is only logged, so a
				// broken stylesheet, for example, doesn't keep the root hidden.
				await step();
			} catch (error) {
				logFailure(error);
			}
		}
		// All of it stands in the document now.
		Object.assign(this.#init, { body: null, childIframes: null, styleDefs: [] });
		// Measured after all steps, when the content has its layout, and before `start` begins to
		// watch for changes against this first height.
		this.#height.reportInitialHeight();
		// Not awaited, because it waits for the pictures and would hold up the end of the
		// assembly.
		this.#giveInkGrounds().catch(logFailure);
	}

	/** Those that the document had from the beginning. */
	async waitForPictures(): Promise<void> {
		await this.#pictures;
	}

	async #giveInkGrounds(): Promise<void> {
		const { inkGround } = this.#init;
		if (inkGround) {
			await this.#pictures;
			// What can't be read, such as a picture of the web, stays as it is.
			const lookForInk = (url: string) =>
				loadImage(url)
					.then(showsLooseInk)
					.catch(() => false);
			// `rest` returns at once, so no pause comes from it; `run` has the steps finished in
			// slices of `sliceMs`.
			const work = {
				rest: async () => {},
				run: <Result>(steps: StepwiseWork<Result>) => finishUrgentWork(steps, sliceMs),
			};
			await giveInkGrounds(this.#root, inkGround, work, lookForInk);
		}
	}

	/** The reader sees the document: now its scripts run. */
	async start(): Promise<void> {
		const { disableScripts, scripts } = this.#init;
		this.#media.show();
		this.#children.show();
		this.#pointers.show();
		this.#clicks.show();
		if (!disableScripts) {
			// Watching begins before the scripts run, so that the elements they add and the
			// changes they make are noticed. When scripts are disabled, this whole block is left
			// out.
			watchElements(this.#root, this.#images, this.#media, this.#host);
			this.#height.watch();
			reportContentChange(this.#host);
			// The list was read into a local constant above, so the record can let go of it before
			// the scripts run.
			this.#init.scripts = [];
			await runScripts(scripts);
		}
		callBehaviours(this.#behaviours, "show");
		// Comes after the scripts have run, so that listeners they add for load events are there
		// in time.
		await this.#endLoading(disableScripts, this.#pictures);
		const body = contentRootOf(document);
		if (body) {
			// Last of all, so the body stays hidden from assistive technology until scripts and
			// loading are done.
			removeAttribute(body, "aria-hidden");
		}
	}

	/**
	 * A case that ends with `break` is also sent to the child frames; one that ends with `return`
	 * stays in this document.
	 */
	handleNotification(message: PageNotification): void {
		switch (message.type) {
			case IFrameMessageType.SYNC_MEDIA_ACTIVE_ELEMENT:
				// An id such as `s12` becomes the selector `#s12`; without an id the active
				// segment is cleared. Ids belong to this document, so the child frames aren't
				// told.
				this.#highlighter.setActiveSegment(message.elemId ? { selector: `#${message.elemId}` } : null);
				return;
			case IFrameMessageType.SYNC_MEDIA_PLAYING:
				this.#highlighter.setPaused(!message.playing);
				break;
			case IFrameMessageType.STORAGE_CHANGED:
				this.#storage.applyChange(message.key, message.value);
				break;
			case IFrameMessageType.READER_VIEW_PROPERTY:
				// The controller has already put the value into the store, so it only needs to be
				// passed on.
				break;
			default:
				return;
		}
		this.#children.send(message);
	}
}
