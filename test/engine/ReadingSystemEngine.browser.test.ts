/*
 * Drives a real ReadingSystemEngine through loading, unloading, views, options and its stylesheet,
 * with FakeAdapter as the book format. Each test starts with a new engine that already has one
 * adapter, and errors that the engine logs are collected in a shared array. Cleanup is judged from
 * two sides: the adapter notes the signature of a publication when it is destroyed, in order, and
 * the engine lists what it still holds. The engine is destroyed after each test even if the test
 * has done so itself, so a second destroy has to be harmless.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../src/core/logging/Logger.ts";
import type { IPublication } from "../../src/core/publication/IPublication.ts";
import type { IFormatAdapter, IReaderPublication } from "../../src/engine/contracts/publication.ts";
import { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";

/**
 * FakeAdapter puts the signature in lower case into the locator URL, so "a" and "A" are different
 * signatures that share the URL id:a.
 */
const createPublication = (signature: string, destroyed = false) =>
	({
		getHashSignature: () => signature,
		getType: () => "EPUB",
		isDestroyed: () => destroyed,
	}) as Partial<IPublication> as IPublication;

/** Makes reader publications as the formats do: destroying one unloads it, which must not destroy it again. */
class FakeAdapter implements IFormatAdapter {
	readonly destroyed: string[] = [];
	beforeCreation: () => unknown = () => {};

	isPublicationSupported(): boolean {
		return true;
	}

	createReaderPublication(source: IPublication, engine: ReadingSystemEngine): Promise<IReaderPublication> {
		let destroyed = false;
		const readerPublication = {
			destroy: () => {
				// Has to be set before the engine is called back, so that unloadPublication
				// already finds the publication destroyed.
				destroyed = true;
				this.destroyed.push(source.getHashSignature());
				engine.unloadPublication(readerPublication);
			},
			getDefaultLocatorUrl: () => `id:${source.getHashSignature().toLowerCase()}`,
			getReadingSystemEngine: () => engine,
			getSourcePublication: () => source,
			isDestroyed: () => destroyed,
		} as Partial<IReaderPublication> as IReaderPublication;
		// Runs in the middle of a load, when the publication is built but not yet handed over. The
		// method is not async, so a hook that throws makes it throw instead of returning a
		// rejected promise.
		this.beforeCreation();
		return Promise.resolve(readerPublication);
	}
}

let engine: ReadingSystemEngine;
let adapter: FakeAdapter;
const logged: string[] = [];

beforeEach(() => {
	logged.length = 0;
	vi.spyOn(Logger, "logError").mockImplementation((error) => logged.push(String(error)));
	engine = new ReadingSystemEngine();
	adapter = new FakeAdapter();
	engine.addFormatAdapter(adapter);
});
afterEach(() => {
	engine.destroy();
	vi.restoreAllMocks();
});

describe("loading", () => {
	const loaded = createPublication("a");
	const destroyEngine = () => engine.destroy();
	const fail = () => {
		throw new Error("broken book");
	};
	// The destroyed column is the order of destruction. When the engine ends during creation, "a"
	// goes first because it was loaded, and "b" follows because it arrives too late to be kept. In
	// the last row the signatures differ and only the URL id:a clashes, yet the newcomer "A" is
	// still turned away and destroyed.
	for (const [failure, arrives, publication, destroyed, before, during] of [
		[
			"READING_SYSTEM_ENGINE_IN_DESTROYED_STATE",
			"thrown",
			createPublication("b"),
			["a"],
			destroyEngine,
			null,
		],
		["PUBLICATION_IN_DESTROYED_STATE", "thrown", createPublication("b", true), [], null, null],
		["broken book", "rejected", createPublication("b"), [], null, fail],
		[
			"READING_SYSTEM_ENGINE_IN_DESTROYED_STATE",
			"rejected",
			createPublication("b"),
			["a", "b"],
			null,
			destroyEngine,
		],
		["PUBLICATION_ALREADY_LOADED", "rejected", loaded, ["a"], null, null],
		["PUBLICATION_ALREADY_LOADED", "rejected", createPublication("a"), ["a"], null, null],
		["PUBLICATION_ALREADY_LOADED", "rejected", createPublication("A"), ["A"], null, null],
	] as const) {
		it(`${failure} is ${arrives}, and leaves no second publication behind`, async () => {
			const first = await engine.loadPublication(loaded);
			before?.();
			adapter.beforeCreation = during ?? (() => {});
			let attempt: Promise<unknown> | null = null;
			try {
				// Not awaited here, so the catch sees only what is thrown at once. A rejection
				// leaves attempt set and is checked below, which keeps the two ways of failing
				// apart.
				attempt = engine.loadPublication(publication);
			} catch (error) {
				expect([arrives, String(error)]).toEqual(["thrown", expect.stringContaining(failure)]);
			}
			if (attempt) {
				await expect(attempt).rejects.toThrow(failure);
				expect(arrives).toBe("rejected");
			}
			expect(adapter.destroyed).toEqual(destroyed);
			expect(engine.getReaderPublications()).toEqual(engine.isDestroyed() ? [] : [first]);
		});
	}

	it("needs an adapter for the format, and takes the first that fits", async () => {
		const empty = new ReadingSystemEngine();
		await expect(empty.loadPublication(loaded)).rejects.toThrow('FORMAT_ADAPTER_MISSING :: format="EPUB"');
		// Creating a publication with this adapter would throw, so the load can only succeed if
		// the engine asks isPublicationSupported first and passes over it.
		const unfit = Object.assign(new FakeAdapter(), {
			isPublicationSupported: () => false,
			beforeCreation: fail,
		});
		empty.addFormatAdapter(unfit);
		empty.addFormatAdapter(adapter);
		empty.addFormatAdapter(unfit);
		expect((await empty.loadPublication(loaded)).getSourcePublication()).toBe(loaded);
	});
});

it("unloads a publication that is still shown, but tells about it once", async () => {
	const publication = await engine.loadPublication(createPublication("a"));
	const view = engine.createReaderView();
	// The view shows nothing in this test. The stub makes it claim the publication, which is what
	// triggers the logged message.
	vi.spyOn(view, "getReaderPublications").mockReturnValue([publication]);
	engine.unloadPublication(publication);
	// The second call finds the publication already destroyed, so it neither destroys nor logs
	// again.
	engine.unloadPublication(publication);
	expect(adapter.destroyed).toEqual(["a"]);
	expect(logged).toEqual([expect.stringContaining("ReaderPublication is still in use by a ReaderView")]);
	expect(() => new ReadingSystemEngine().unloadPublication(publication)).toThrow(
		"INVALID_READER_PUBLICATION",
	);
});

it("owns its views", () => {
	const [first, second] = [
		engine.createReaderView({ name: "first" }),
		engine.createReaderView({ name: "second" }),
	];
	expect([engine.getReaderViewByName("second"), engine.getReaderViewByName("third")]).toEqual([second, null]);
	// Changes only the returned array. The next line would miss the second view if the engine gave
	// out its own list.
	engine.getReaderViews().pop();
	expect(engine.getReaderViews()).toEqual([first, second]);
	expect(() => new ReadingSystemEngine().destroyReaderView(first)).toThrow("INVALID_READER_VIEW");
	engine.destroyReaderView(first);
	expect([first.isDestroyed(), engine.getReaderViews()]).toEqual([true, [second]]);
	engine.destroy();
	expect(second.isDestroyed()).toBe(true);
	for (const refused of [
		() => engine.createReaderView(),
		() => engine.addFormatAdapter(adapter),
		() => engine.addEngineEventListener("click", () => {}),
	]) {
		expect(refused).toThrow("READING_SYSTEM_ENGINE_IN_DESTROYED_STATE");
	}
});

it("completes options from what is set and from the defaults", () => {
	engine.setOptions({
		platformWorkaroundOptions: { firefoxCspConnectDomains: ["a.test"], useTouchEventsOnIos: true },
	});
	engine.getOptions().platformWorkaroundOptions.firefoxCspConnectDomains.push("b.test");
	// An undefined value counts as not set and falls back to the default false, while the domains,
	// which are left out here, keep their earlier value. The pushed "b.test" is lost because
	// getOptions gives out a copy.
	engine.setOptions({ platformWorkaroundOptions: { useTouchEventsOnIos: undefined } });
	expect(engine.getOptions().platformWorkaroundOptions).toEqual({
		firefoxCspConnectDomains: ["a.test"],
		prepareSyncMediaAudioElementsOnFirstUserInteraction: false,
		useTouchEventsOnIos: false,
	});
});

it("gives the page one stylesheet, before the page's own rules", () => {
	// The second engine on this page, after the one from beforeEach, so a stylesheet added by each
	// engine would show up as two.
	new ReadingSystemEngine();
	const sheets = [...document.head.querySelectorAll("style")].filter((style) =>
		style.textContent?.includes(".lumestra-loader"),
	);
	expect(sheets).toEqual([document.head.firstElementChild]);
	document.body.innerHTML = '<div class="lumestra-loader"><div class="lumestra-loader__picture"></div></div>';
	const [loader, picture] = document.querySelectorAll("body div");
	expect([loader?.clientWidth, picture && getComputedStyle(picture).backgroundSize]).toEqual([42, "contain"]);
	document.body.innerHTML = "";
});
