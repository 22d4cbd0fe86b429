/**
 * Turns the commands of the test runner into WebDriver requests, sent through the session that
 * each command gets in its context. Those that act on the tested page go through inTestFrame,
 * which enters the frame of the tests and leaves it again; the size and the screenshot concern the
 * whole window. The chosen frame is state of the session, so one command has to end before the
 * next begins.
 */
const elementKey = "element-6066-11e4-a52e-4f735466cecf";
const shiftKey = "\uE008";

/** What the tests ask of their browser, over WebDriver. Only what they use. */
export const browserCommands = {
	__vitest_viewport: ({ webkit }, size) => setViewport(webkit, size),

	__vitest_click: ({ webkit }, selector) =>
		inTestFrame(webkit, selector, (id) => webkit.send("POST", `/element/${id}/click`, {})),

	async __vitest_type({ webkit }, selector, text) {
		await inTestFrame(webkit, selector, (id) => webkit.send("POST", `/element/${id}/value`, { text }));
		return { unreleased: [] };
	},

	/** Takes "{Shift>}c{/Shift}" and plain letters. */
	async __vitest_keyboard({ webkit }, text) {
		// "{Shift>}c{/Shift}" becomes four actions: shift down, c down, c up, shift up. Matches
		// longer than one character are the shift marks, and the slash tells the release from the
		// press.
		const actions = [...text.matchAll(/\{Shift>\}|\{\/Shift\}|[^{]/g)].flatMap(([key]) =>
			key.length > 1
				? [{ type: key.includes("/") ? "keyUp" : "keyDown", value: shiftKey }]
				: ["keyDown", "keyUp"].map((type) => ({ type, value: key })),
		);
		// No element is looked up: the keys go to whatever has the focus in the frame.
		await inTestFrame(webkit, null, () =>
			webkit.send("POST", "/actions", { actions: [{ type: "key", id: "keyboard", actions }] }),
		);
		return { unreleased: [] };
	},

	async __vitest_dragAndDrop({ webkit }, source, _target, { sourcePosition, targetPosition }) {
		await inTestFrame(webkit, source, async (id) => {
			const { x, y } = await webkit.send("GET", `/element/${id}/rect`);
			const moveTo = (position) => ({
				type: "pointerMove",
				x: Math.round(x + position.x),
				y: Math.round(y + position.y),
				duration: 20,
			});
			const actions = [
				moveTo(sourcePosition),
				{ type: "pointerDown", button: 0 },
				moveTo(targetPosition),
				{ type: "pointerUp", button: 0 },
			];
			await webkit.send("POST", "/actions", { actions: [{ type: "pointer", id: "mouse", actions }] });
		});
	},

	/** Always of the whole window: pictures of elements in frames come out black. */
	__vitest_takeScreenshot: async ({ webkit }) => ({
		buffer: Buffer.from(await webkit.send("GET", "/screenshot"), "base64"),
	}),

	__vitest_cleanup: () => {},
};

/** WebDriver sets the size of the window, which has a frame. */
async function setViewport({ send }, { width, height }) {
	// The first try asks for the wanted size as if the window had no frame. Each later one adds
	// what the page lacked: if 800 by 600 gave an inner size of 790 by 560, the window is next set
	// to 810 by 640. After five tries it returns with the size reached, without an error.
	let outer = { width, height };
	for (let tries = 0; tries < 5; tries++) {
		await send("POST", "/window/rect", outer);
		const script = "return [innerWidth, innerHeight]";
		const [innerWidth, innerHeight] = await send("POST", "/execute/sync", { script, args: [] });
		if (innerWidth === width && innerHeight === height) {
			return;
		}
		outer = { width: outer.width + width - innerWidth, height: outer.height + height - innerHeight };
	}
}

async function inTestFrame({ send }, selector, act) {
	const find = (value) => send("POST", "/element", { using: "css selector", value });
	await send("POST", "/frame", { id: await find("iframe[data-vitest]") });
	try {
		// The selector is looked up only now, after the switch, because WebDriver searches the
		// current frame. A null selector is handed on as null.
		await act(selector && (await find(selector))[elementKey]);
	} finally {
		// Also needed after a failure: the next command looks for the iframe from the top of the
		// window and would not find it from within.
		await send("POST", "/frame", { id: null });
	}
}
