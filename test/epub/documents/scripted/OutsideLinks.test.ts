/*
 * Plays timed steps against `OutsideLinks` and compares the times at which it lets a script lead
 * out of the book. "700 tap" sets the clock to 10700 and notes a tap; an "ask" that is granted is
 * kept by its time.
 */
import { afterEach, expect, it, vi } from "vitest";

afterEach(() => {
	vi.restoreAllMocks();
	vi.unstubAllGlobals();
});

/** "tap" and "click" are what the reader did, "tell" what the document says of it, "ask" a script that wants to lead out of the book. Times are in milliseconds. */
it.each<[string, boolean | undefined, string, number[]]>([
	[
		"one link for a tap, however often a script asks",
		true,
		"0 tap, 1 ask, 2 click, 3 ask, 900 ask, 4900 ask",
		[1],
	],
	["a second tap its own link at once", true, "0 tap, 1 ask, 700 tap, 701 ask, 1300 ask", [1, 701]],
	["screen readers, which only click", undefined, "0 click, 1 ask, 1500 click, 1501 ask", [1, 1501]],
	["nothing long after a tap", undefined, "0 tap, 5001 ask", []],
	["nothing when the browser knows of no tap", false, "0 tap, 1 ask", []],
	[
		"a tap inside a frame, for which nobody vouches",
		true,
		"0 ask, 1 tell, 2 ask, 600 tell, 700 ask, 5001 ask, 5002 tell, 5003 ask",
		[2, 5003],
	],
	["nothing without a tap where the browser knows nothing", undefined, "0 tell, 1 ask, 6000 ask", []],
])("follows for %s", async (_name, isActive, steps, expected) => {
	// Each case loads the module anew, so nothing it remembers at module level reaches the next.
	vi.resetModules();
	const { OutsideLinks } = await import("../../../../src/epub/documents/scripted/OutsideLinks.ts");
	vi.stubGlobal("navigator", isActive === undefined ? {} : { userActivation: { isActive } });
	const clock = vi.spyOn(performance, "now");
	const links = new OutsideLinks();
	const followed: number[] = [];
	for (const step of steps.split(", ")) {
		const [time, action] = step.split(" ");
		clock.mockReturnValue(10_000 + Number(time));
		if (action === "tell") {
			links.noteToldInput(true);
		} else if (action !== "ask") {
			// The flag tells a click from a tap. In the first case the click at 2 belongs to the
			// tap at 0, whose link is already spent, so the ask at 3 gets nothing.
			links.noteTap(action === "click");
		} else if (links.mayFollow()) {
			followed.push(Number(time));
		}
	}
	expect(followed).toEqual(expected);
});
