/*
 * Builds an EPUB audiobook in memory and opens it with the real engine, for benchmarks to play.
 * Texts, overlays and package are generated strings, while requests for sound go to one MP3 source
 * that delays its chunks and records requests. The publication's spine becomes a timeline, and the
 * timeline a player. Callers get that player with helpers to wait for it, to jump and to show a
 * view.
 */
import { EpubOcfResourceProvider } from "../src/containers/epub/EpubOcfResourceProvider.ts";
import { MemoryResourceProvider } from "../src/core/io/MemoryResourceProvider.ts";
import type {
	IResourceMetadata,
	IResourceRequestOptions,
	IResourceResponse,
} from "../src/core/io/resource.ts";
import { Logger } from "../src/core/logging/Logger.ts";
import type { URL } from "../src/core/url/URL.ts";
import { ReadingSystemEngine } from "../src/engine/ReadingSystemEngine.ts";
import { EpubFormatAdapter } from "../src/epub/publication/EpubFormatAdapter.ts";
import { EpubReaderPublication } from "../src/epub/publication/EpubReaderPublication.ts";
import { SinglePageSwipeRenderer } from "../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { writeContainer, writePackage } from "../test/containers/epub/createBook.ts";
import { createMp3, createSource, framesPerHour } from "../test/engine/syncmedia/streaming/mp3Files.ts";

/**
 * The timeline's segments run through the chapters in this order, so chapter numbers for jumps go
 * from 0 to 9.
 */
const numberOfChapters = 10;
export const chunkTimeMs = 50;

/**
 * Clip length times clips should not exceed the hour of sound in a chapter. The defaults fill it
 * exactly: 720 times 5000 ms are 3,600,000 ms.
 */
export interface AudiobookOptions {
	isVariable?: boolean;
	clipMs?: number;
	/** Further clips of an hour are left out. */
	clipsPerChapter?: number;
}

/** Ten chapters of an hour each. Every chunk of their sound takes 50 ms. */
export async function openAudiobook({
	isVariable = false,
	clipMs = 5000,
	clipsPerChapter = 720,
}: AudiobookOptions = {}) {
	// Errors still reach the console, while information and warnings are dropped, so that writing
	// them costs the measured code nothing.
	Logger.setLogger({ logError: console.error, logInfo() {}, logWarning() {} });
	const source = createSource(createMp3(framesPerHour, isVariable).bytes, { delayMs: chunkTimeMs });
	const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(
		new AudiobookProvider(createFiles(clipMs, clipsPerChapter), source.provider),
		"0123456789abcdef0123456789abcdef01234567",
	);
	const publication = container.getDefaultPublication();
	const engine = new ReadingSystemEngine();
	engine.addFormatAdapter(new EpubFormatAdapter());
	const readerPublication = publication && (await engine.loadPublication(publication));
	// Also catches a container without a publication, as the value is then falsy and no instance
	// of the class.
	if (!(readerPublication instanceof EpubReaderPublication)) {
		throw new Error("no publication");
	}
	const timeline = await readerPublication.createMediaOverlaySyncMediaTimeline(readerPublication.getSpine(), {
		defaultAudioRendererOptions: { enableMediaStreaming: true },
	});
	const player = engine.createSyncMediaPlayer(timeline);
	// Each call waits for the next ready event and then removes its own listener. It has to be
	// called before the action that leads to the event, since an event already sent is not seen.
	const untilReady = () =>
		new Promise<void>((resolve) => {
			const finish = () => {
				player.removeEngineEventListener("syncMediaReady", finish);
				resolve();
			};
			player.addEngineEventListener("syncMediaReady", finish);
		});
	return {
		player,
		requests: source.requests,
		untilReady,
		/** Answers how long it took until the player was ready, in ms. */
		async jump(chapter: number, minute: number): Promise<number> {
			const start = performance.now();
			const ready = untilReady();
			// Segments are numbered through the whole book. With clips of 5000 ms, minute 50 is
			// clip 600, and in chapter 2 that is segment 2 * 720 + 600 = 2040. A minute beyond the
			// chapter's clips would count on into the next chapter.
			const clip = Math.floor((minute * 60_000) / clipMs);
			player.seekToTimelinePosition({
				segmentIndex: chapter * clipsPerChapter + clip,
				offsetWithinSegmentMs: 0,
			});
			await ready;
			return performance.now() - start;
		},
		/** The player leads it. */
		async showView(): Promise<void> {
			const element = document.createElement("div");
			// An empty div has no height of its own, so the size is given here, before the view is
			// rendered into it.
			element.style.cssText = "width: 400px; height: 600px";
			document.body.append(element);
			const view = engine.createReaderView();
			view.setReaderDocuments(readerPublication.getSpine());
			view.renderTo(element);
			view.addRenderer(new SinglePageSwipeRenderer());
			await view.goToStart();
			view.setSyncMediaPlayer(player);
		},
	};
}

/** Takes the sound of all chapters from one file. */
class AudiobookProvider extends MemoryResourceProvider {
	/**
	 * Shared by the ten chapters, so its record of requests covers them together and does not tell
	 * by itself which chapter was meant.
	 */
	readonly #audio: ReturnType<typeof createSource>["provider"];

	constructor(files: Record<string, string>, audio: ReturnType<typeof createSource>["provider"]) {
		super("test://book/", files);
		this.#audio = audio;
	}

	override async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		// The options are passed on for sound alone. Texts come from the strings in memory, whose
		// provider is called with the URL only.
		return isAudio(url) ? this.#audio.fetch(url, options) : super.fetch(url);
	}

	override async fetchMetadata(url: URL | string): Promise<IResourceMetadata> {
		// The chapter's own address replaces the one in the shared file's metadata. It must come
		// after the spread to win.
		return isAudio(url)
			? { ...(await this.#audio.fetchMetadata(url)), url: String(url) }
			: super.fetchMetadata(url);
	}
}

function isAudio(url: URL | string): boolean {
	// Looks at the end of the whole address, so one with a query or fragment behind the name would
	// not count as sound.
	return String(url).endsWith(".mp3");
}

function createFiles(clipMs: number, clipsPerChapter: number): Record<string, string> {
	const chapters = Array.from({ length: numberOfChapters }, (_, index) => `c${index}`);
	const clips = Array.from({ length: clipsPerChapter }, (_, index) => index);
	// The same sentences serve for each chapter. Their ids repeat from document to document, which
	// is allowed, as the overlays name the document too.
	const text = clips.map((clip) => `<p id="s${clip}">Sentence ${clip} tells of the whale and the sea.</p>`);
	// Keys are paths from the root of the container, while links in the package are relative to
	// OEBPS. The MP3 files are in the manifest but have no entry here, since the provider answers
	// for them itself.
	const files: Record<string, string> = {
		mimetype: "application/epub+zip",
		"META-INF/container.xml": writeContainer("OEBPS/content.opf"),
		"OEBPS/content.opf": writePackage({
			manifest: chapters
				.map(
					(
						name,
					) => `<item id="${name}" href="${name}.xhtml" media-type="application/xhtml+xml" media-overlay="o${name}"/>
						<item id="o${name}" href="${name}.smil" media-type="application/smil+xml"/>
						<item id="a${name}" href="${name}.mp3" media-type="audio/mpeg"/>`,
				)
				.join(""),
			spine: chapters.map((name) => `<itemref idref="${name}"/>`).join(""),
		}),
	};
	for (const name of chapters) {
		files[`OEBPS/${name}.xhtml`] =
			`<html xmlns="http://www.w3.org/1999/xhtml"><head><title>${name}</title></head><body>${text.join("")}</body></html>`;
		// Clips follow each other without a gap: at 5000 ms, clip 3 runs from 15000 ms to 20000 ms
		// and clip 4 begins there. Each par becomes one step of the text and its sound.
		const pars = clips.map(
			(clip) => `<par><text src="${name}.xhtml#s${clip}"/>
				<audio src="${name}.mp3" clipBegin="${clip * clipMs}ms" clipEnd="${(clip + 1) * clipMs}ms"/></par>`,
		);
		files[`OEBPS/${name}.smil`] =
			`<smil xmlns="http://www.w3.org/ns/SMIL"><body>${pars.join("")}</body></smil>`;
	}
	return files;
}
