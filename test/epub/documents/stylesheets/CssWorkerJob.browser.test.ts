/*
 * Runs stylesheets through the real worker and checks what comes back to the document. A test
 * holds a reference to the worker, creates a job on a publication's channel, adds stylesheets or
 * declarations and then passes of plugins, and runs the job. Results arrive through the callbacks
 * given with each stylesheet: as URLs after run(true), as text after run(false). Destroying a job
 * releases what it handed out, though a font can outlive it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ResourceCacheClient } from "../../../../src/core/cache/ResourceCacheClient.ts";
import { ResourceCacheHost } from "../../../../src/core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../src/core/io/resourceResponses.ts";
import type { IContentDocument } from "../../../../src/core/publication/IPublication.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import { BackgroundImageFilterPlugin } from "../../../../src/epub/documents/stylesheets/BackgroundImageFilterPlugin.ts";
import { CssWorkerJob } from "../../../../src/epub/documents/stylesheets/CssWorkerJob.ts";
import {
	acquireCssWorker,
	allocateCssWorkerChannel,
	releaseCssWorker,
	retainCssWorker,
} from "../../../../src/epub/documents/stylesheets/cssWorker.ts";
import { WorkerResourceRequestHandler } from "../../../../src/epub/documents/stylesheets/resourceRequestHandlers.ts";
import {
	AnimationExtractorPlugin,
	FontLoaderPlugin,
	PageBackgroundGetterPlugin,
} from "../../../../src/epub/documents/stylesheets/resultPlugins.ts";
import {
	ImportPlugin,
	UrlLoaderPlugin,
} from "../../../../src/epub/documents/stylesheets/stylesheetPlugins.ts";

const documentUrl = new URL("https://book/text/1.xhtml");
/**
 * The keys are compared with url.pathname, so the space stays encoded as %20. The image is named
 * relative to its stylesheet: ../p.svg seen from /css/ is /p.svg, whereas the document lies in
 * /text/.
 */
const files: Record<string, string> = {
	"/css/a.css": "@import url('b%20c.css'); p {color: rgb(1, 2, 3)}",
	"/css/b%20c.css": "p {top: 4px; background: url(../p.svg)}",
	"/f.otf": "font",
	"/p.svg": "<svg xmlns='http://www.w3.org/2000/svg'/>",
};

const provider = {
	acceptsUrl: (url: URL) => url.host === "book",
	fetch: async (url: URL) => {
		const file = files[url.pathname];
		if (file === undefined) {
			throw new Error(`No file at ${url}`);
		}
		// Whatever isn't a stylesheet is served as SVG, the font included; the tests look only at
		// its bytes.
		const mediaType = url.pathname.endsWith("css") ? "text/css" : "image/svg+xml";
		return new Uint8ArrayResourceResponse({ url: String(url), mediaType }, [new TextEncoder().encode(file)]);
	},
	getBaseUrl: () => new URL("https://book/"),
	getResourceManifest: () => null,
	isUrlSupportedByBrowser: () => false,
} as unknown as IResourceProvider;

/** Two jobs with the same publication share its fonts and linked stylesheets. */
async function openPublication(): Promise<number> {
	// The handler answers the worker's requests on this channel from the provider. The channel id
	// then stands for the publication when jobs are created.
	const { router, channelId } = allocateCssWorkerChannel(await acquireCssWorker());
	router.addHandler(channelId, new WorkerResourceRequestHandler(provider));
	return channelId;
}

/**
 * Needs a reference to the worker held by the caller, since acquireCssWorker rejects without one.
 * Jobs that are to share fonts must be given the same publication; otherwise each opens its own.
 */
async function createJob(publication?: number): Promise<CssWorkerJob> {
	const worker = await acquireCssWorker();
	const resources = new ResourceCacheClient(new ResourceCacheHost(provider));
	return new CssWorkerJob(worker, documentUrl, publication ?? (await openPublication()), resources);
}

describe("the stylesheet worker", () => {
	it("runs while somebody holds a reference", async () => {
		const terminate = vi.spyOn(Worker.prototype, "terminate");
		await expect(acquireCssWorker()).rejects.toMatchObject({ errorType: "ABORTED" });
		retainCssWorker();
		retainCssWorker();
		const worker = await acquireCssWorker();
		// Two references were taken, so the first release leaves the same worker running and only
		// the second ends it. After that, acquiring is refused as it was at the start.
		releaseCssWorker();
		expect(await acquireCssWorker()).toBe(worker);
		releaseCssWorker();
		await vi.waitFor(() => expect(terminate).toHaveBeenCalledTimes(1));
		await expect(acquireCssWorker()).rejects.toMatchObject({ errorType: "ABORTED" });
	});
});

describe("CssWorkerJob", () => {
	// Held from before the job is created until the test is over, so that the worker outlives each
	// job.
	beforeEach(retainCssWorker);
	afterEach(() => {
		releaseCssWorker();
		vi.restoreAllMocks();
	});

	it("hands back stylesheets that a document can load, in the order of the cascade", async () => {
		const job = await createJob();
		const results: string[] = [];
		const receive = (result: string) => void results.push(result);
		job.setExtraCssBeforeHandler(receive);
		job.setExtraCssAfterHandler(receive);
		// The indexes are taken in the order of the cascade: the inline sheet first, then a.css.
		// Hence the color of a.css beats red, while left: 5px survives because nothing later sets
		// it.
		job.addStylesheet(
			job.takeStylesheetIndex(),
			"p {color: red; left: 5px}",
			`${documentUrl}?style=0`,
			receive,
		);
		// With null instead of text, the stylesheet is loaded from its URL.
		job.addStylesheet(job.takeStylesheetIndex(), null, "https://book/css/a.css", receive);
		// The checks below need both passes: top: 4px stands only in the imported sheet, and the
		// image it names must end up as a URL that the page can fetch.
		job.addPass([new ImportPlugin()]);
		job.addPass([new UrlLoaderPlugin(false, false)]);
		await job.run(true);

		// Two results belong to the stylesheets, the other two to the extra CSS before and after
		// them.
		expect(results).toHaveLength(4);
		const paragraph = document.createElement("p");
		const links = results.map((href) =>
			Object.assign(document.createElement("link"), { rel: "stylesheet", href }),
		);
		// The listeners are attached before the links enter the document, so no load event can be
		// missed.
		const loaded = Promise.all(
			links.map((link) => new Promise((resolve) => link.addEventListener("load", resolve))),
		);
		document.head.append(...links);
		document.body.append(paragraph);
		await loaded;
		const { color, top, left, backgroundImage } = getComputedStyle(paragraph);
		expect([color, top, left]).toEqual(["rgb(1, 2, 3)", "4px", "5px"]);
		// Strips url(" from the front and ") from the end of the computed value.
		const image = await fetch(backgroundImage.slice(5, -2));
		expect(await image.text()).toBe(files["/p.svg"]);

		job.destroy();
		// Destroying the job revokes its URLs, possibly a little later, so the fetch is repeated
		// until it fails.
		await vi.waitFor(() => expect(fetch(results[1] ?? "")).rejects.toThrow());
		for (const element of [paragraph, ...links]) {
			element.remove();
		}
	});

	it("delivers the rest when a stylesheet is missing", async () => {
		vi.spyOn(console, "error").mockImplementation(() => {});
		const job = await createJob();
		const receive = vi.fn();
		job.addStylesheet(0, null, "https://book/none.css", receive);
		job.addStylesheet(1, "a {b: c}", "https://book/x", receive);
		await job.run(false);
		// The missing sheet is delivered as an empty string instead of being skipped, so its
		// receiver is still called and the following sheet still arrives.
		expect(receive.mock.calls).toEqual([
			["", false],
			["a {b: c}\n", false],
		]);
		job.destroy();
	});

	it("loads a font once, and keeps it while documents are open or open anew", async () => {
		const publication = await openPublication();
		// Spied on before any job runs, so that the one call counted at the end covers all three
		// jobs.
		const load = vi.spyOn(provider, "fetch");
		const jobs = [await createJob(publication), await createJob(publication)];
		const urls: string[] = [];
		const loadFont = async (job: CssWorkerJob) => {
			job.addStylesheet(0, "@font-face {font-family: f; src: url(/f.otf)}", "https://book/x", (url) => {
				urls.push(url);
			});
			const fonts = new FontLoaderPlugin(false, null, null);
			job.addPass([fonts]);
			await job.run(true);
			expect(fonts.getFontFamilyNames()).toEqual(["f"]);
		};
		for (const job of jobs) {
			await loadFont(job);
		}
		const [first, second] = await Promise.all(urls.map(async (url) => (await fetch(url)).text()));
		// Equal text means that both stylesheets name the same blob URL for the font.
		expect(first).toBe(second);
		const fontUrl = /blob:[^"]*/.exec(first ?? "")?.[0] ?? "";
		// The second job still uses the font, so the end of the first must not revoke it.
		jobs[0]?.destroy();
		expect(await (await fetch(fontUrl)).text()).toBe("font");
		jobs[1]?.destroy();
		// No document is open at this moment, yet the font is still kept: the new job gets it
		// without a second fetch. Only when nobody has asked again for a while does its URL go,
		// hence the long wait at the end.
		const next = await createJob(publication);
		await loadFont(next);
		expect(load).toHaveBeenCalledTimes(1);
		next.destroy();
		await vi.waitFor(() => expect(fetch(fontUrl)).rejects.toThrow(), 10_000);
	});

	it("pauses animated style attributes and keeps what brings them back", async () => {
		const job = await createJob();
		const element = document.createElement("p");
		let style = "";
		job.addDeclarationList(element, "animation: x 1s; transition: top 1s", (text) => {
			style = text;
		});
		const animations = new AnimationExtractorPlugin();
		const background = new PageBackgroundGetterPlugin();
		job.addPass([animations, background]);
		await job.run(false);
		// The transition leaves the style altogether and is kept in an attribute. The animation
		// stays but is paused, with its original declaration in another attribute.
		expect(element.getAttribute("data-lumestra-css-transition")).toBe("transition: top 1s");
		expect(element.getAttribute("data-lumestra-css-animation-original")).toBe("animation: x 1s");
		expect(style).toBe("animation: x 1s;animation-play-state: paused !important");
		// Nothing was set in a stylesheet, and no page background was given, so both plugins have
		// nothing to report.
		expect([animations.getTransitionStylesheet(), background.getBackgroundColor()]).toEqual(["", ""]);
		job.destroy();
	});

	it("asks the document which background images it needs", async () => {
		const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
		const job = await createJob();
		const parsed = new DOMParser().parseFromString("<p class='used'>", "text/html");
		const contentDocument = { getContentUrl: () => documentUrl } as IContentDocument;
		let css = "";
		// Only .used matches an element of the parsed document and keeps #a. The unused selector
		// and the invalid nth-child(x) both get the empty data:, image, and the invalid one is
		// warned about once.
		const rules = [".used", ".unused", "p:nth-child(x)"].map((selector) => `${selector}{background:url(#a)}`);
		job.addStylesheet(0, rules.join(""), "https://book/x", (text) => {
			css = text;
		});
		job.addPass([new BackgroundImageFilterPlugin(contentDocument, parsed)]);
		await job.run(false);
		expect(css.match(/#a|data:,/g)).toEqual(["#a", "data:,", "data:,"]);
		expect(warn.mock.calls).toEqual([[`Invalid CSS selector found for document: ${documentUrl}`]]);
		job.destroy();
	});

	it("hands nothing back after its end", async () => {
		const job = await createJob();
		const receive = vi.fn();
		job.addStylesheet(0, "a {b: c}", "https://book/x", receive);
		// Not awaited, so that destroy falls into the middle of the run. The promise must then
		// reject rather than stay pending, and a second destroy must do no harm.
		const running = job.run(false);
		job.destroy();
		job.destroy();
		await expect(running).rejects.toMatchObject({ errorType: expect.stringMatching(/ABORTED|REMOTE_ERROR/) });
		expect(receive).not.toHaveBeenCalled();
	});
});
