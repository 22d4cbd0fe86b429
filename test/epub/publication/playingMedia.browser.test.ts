/*
 * Plays the second of two sounds in a chapter and follows it through new layouts, page turns and a
 * long pause. Each new layout brings new audio elements, so the test finds them again every time
 * and compares their time, muting and pausing. The steps build on each other: the sound that one
 * step leaves behind is the one that the next step must not find again.
 */
import { afterEach, expect, it, vi } from "vitest";
import { SinglePageSwipeRenderer } from "../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { touchPage } from "../../support/touchPage.ts";
import { openBook, openView, writeBook } from "./openBook.ts";

let close = () => {};
// Runs after a failed test too, so neither the shifted clock nor the open view reaches another
// test.
afterEach(() => {
	vi.restoreAllMocks();
	close();
});

/** A minute of silence, small enough to stand in a chapter. */
function createSound(): string {
	const rate = 3000;
	const length = 60 * rate;
	const head = ["RIFF", 36 + length, "WAVE", "fmt ", 16, 0x10001, rate, rate, 0x80001, "data", length];
	// A number becomes four bytes in the byte order of the platform, and text stays as it is. All
	// characters stay below 256, which btoa requires.
	const bytes = head.map((part) =>
		typeof part === "number" ? String.fromCharCode(...new Uint8Array(Uint32Array.of(part).buffer)) : part,
	);
	return `data:audio/wav;base64,${btoa(bytes.join("") + "\x80".repeat(length))}`;
}

async function playSecond([, sound]: readonly HTMLMediaElement[]): Promise<HTMLMediaElement> {
	if (!sound) {
		throw new Error("no sound");
	}
	await touchPage();
	sound.muted = true;
	await sound.play();
	// The place is far from the start, so a time of at least 20 tells this sound from one that was
	// never played.
	sound.currentTime = 20;
	return sound;
}

it("a sound goes on in a new layout, but not once the reader has turned it away", async () => {
	const sound = `<p><audio controls="controls" src="${createSound()}"></audio></p>`;
	const chapter = `${sound}${sound}<p style="break-before: page">Next</p>`;
	const book = await openBook(writeBook({ "one.xhtml": chapter }));
	// A layout of the same size stays until the new one is seen.
	const options = { rendererTransitionTimeoutMs: 5000 };
	const { element, view, close: closeView } = openView(book, new SinglePageSwipeRenderer(), options);
	close = closeView;
	await view.goToStart();

	/** The sounds on the page and what they do. `former` was on the page before. */
	const findSounds = async (former?: HTMLMediaElement) => {
		let sounds: HTMLMediaElement[] = [];
		const areReady = () => {
			sounds = [...element.querySelectorAll("iframe")].flatMap((frame) => [
				...(frame.contentDocument?.querySelectorAll("audio") ?? []),
			]);
			// While an old and a new layout are both there, four sounds are found, which isn't
			// ready. Two sounds may still be the old ones, which `former` rules out.
			return sounds.length === 2 && sounds[1] !== former && sounds.every(({ readyState }) => readyState > 2);
		};
		await expect.poll(areReady).toBe(true);
		return sounds;
	};
	const readStates = (sounds: readonly HTMLMediaElement[]) =>
		sounds.map(({ currentTime, muted, paused }) => [currentTime >= 20, muted, paused]);
	const silent = [false, false, true];

	let second: HTMLMediaElement | undefined = await playSecond(await findSounds());
	const changes = [
		() => Object.assign(element.style, { width: "600px", height: "400px" }),
		() => view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor: 1.5 } }),
	];
	for (const change of changes) {
		change();
		view.refresh(true);
		const sounds = await findSounds(second);
		await expect.poll(() => readStates(sounds)).toEqual([silent, [true, true, false]]);
		// The next change must replace this element in turn.
		second = sounds[1];
	}

	await expect.poll(() => view.canPerformNext()).toBe(true);
	await view.next();
	await expect.poll(() => second?.paused).toBe(true);
	Object.assign(element.style, { width: "400px", height: "600px" });
	view.refresh(true);
	await view.goToStart();
	const sounds = await findSounds(second);
	expect(readStates(sounds)).toEqual([silent, silent]);

	// In a low window the second is on a page of its own, where the reader comes a minute later.
	second = await playSecond(sounds);
	element.style.height = "90px";
	view.refresh(true);
	const parted = await findSounds(second);
	await expect.poll(() => view.canPerformNext()).toBe(true);
	// Bound before the spy is set, or the replacement would call itself without end.
	const now = Date.now.bind(Date);
	vi.spyOn(Date, "now").mockImplementation(() => now() + 60_000);
	await view.next();
	expect(readStates(parted)).toEqual([silent, silent]);
});
