/*
 * Checks what scripts get in a sandbox in place of storage, `XMLHttpRequest` and `fetch`. Local
 * storage starts from the JSON in INIT; what scripts change goes out as STORAGE_CHANGED, and the
 * same message coming in changes the storage without an answer. Requests are served from the files
 * given to the frame. Each test fills the shared `frame`, and its scripts tell what they saw.
 */
import { afterEach, expect, it } from "vitest";
import { IFrameMessageType } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { until } from "./frameTools.ts";
import { ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

it("keeps the publication's items like a storage of the platform", async () => {
	// "__proto__" is an ordinary key in JSON, and would be lost if items were simply assigned to a
	// plain object.
	frame = await ScriptedFrame.open({
		body: "",
		init: { publicationLocalStorage: `{ "a": "one", "__proto__": "odd" }`, publicationStorageSizeLimit: 30 },
		scripts: [
			`addEventListener("storage", ({ key, oldValue, newValue, storageArea }) =>
				tell("event", key, oldValue, newValue, storageArea === localStorage));`,
			`tell(localStorage.length, localStorage.key(0), localStorage.key(5), localStorage.getItem("__proto__"));
			localStorage.setItem("a", 2);
			localStorage.b = "three";
			tell(localStorage.a, localStorage.missing, "b" in localStorage, Object.keys(localStorage),
				localStorage.hasOwnProperty("b"), localStorage.hasOwnProperty("c"));
			delete localStorage.b;
			try { localStorage.setItem("a", "x".repeat(30)) } catch ({ message }) { tell(message, localStorage.a) }`,
		],
	});
	// The last entry, with the quota message and the old value, is the only one of two values.
	await until(() => expect(frame.told.at(-1)).toHaveLength(2));
	// A browser sends storage events only to other documents; here the one that made the change
	// hears them, and at once, before the script's next line. Values become text, so 2 reads "2".
	// The write of 30 characters goes over the limit and leaves "2" in place.
	expect(frame.told).toEqual([
		[2, "a", null, "odd"],
		["event", "a", "one", "2", true],
		["event", "b", null, "three", true],
		["2", null, true, ["a", "__proto__", "b"], true, false],
		["event", "b", "three", null, true],
		["Quota exceeded. LocalStorage size limit is 30", "2"],
	]);
	const changes = () => frame.ofType("STORAGE_CHANGED").map(({ key, value }) => [key, value]);
	// Three changes for four writes: the refused one isn't reported.
	expect(changes()).toEqual([
		["a", "2"],
		["b", "three"],
		["b", null],
	]);

	// Empties the list in place, so that `told` and `changes` show only what follows.
	frame.notifications.length = 0;
	// Only two of the four change anything: "a" is "2" already, "new" replaces it, the null key
	// clears the storage, and the second clearing finds it empty.
	for (const [key, value] of [
		["a", "2"],
		["a", "new"],
		[null, null],
		[null, null],
	]) {
		frame.send({ type: IFrameMessageType.STORAGE_CHANGED, key, value });
	}
	await until(() => expect(frame.told).toHaveLength(2));
	expect(frame.told).toEqual([
		["event", "a", "2", "new", true],
		["event", null, null, null, true],
	]);
	// Changes that came from the reader page must not be sent back, or documents of one book would
	// go on answering each other.
	expect(changes(), "no echo").toEqual([]);
});

it("has something in the place of each storage that a sandbox refuses", async () => {
	frame = await ScriptedFrame.open({
		body: "",
		scripts: [
			`sessionStorage.setItem("a", 1);
			document.cookie = "a=1";
			indexedDB.open("a").onerror = () => tell(sessionStorage.a, localStorage.a, document.cookie);`,
		],
	});
	// The item in the session storage isn't seen in the local one, where it reads as undefined and
	// is told as null. The cookie is accepted without an error but not kept.
	await until(() => expect(frame.told).toEqual([["1", null, ""]]));
	expect(frame.ofType("STORAGE_CHANGED")).toEqual([]);
});

/** What happened to one request, told when it is over. */
const follow = `
	function follow(name, url, prepare = () => {}, type = "") {
		const request = new XMLHttpRequest(), log = [name];
		for (const type of ["loadstart", "progress", "load", "error", "abort", "timeout", "loadend"]) {
			request.addEventListener(type, () => log.push(type));
		}
		request.onreadystatechange = () => log.push(request.readyState);
		request.open("GET", url);
		request.responseType = type;
		request.addEventListener("loadend", () => tell(...log, request.status, request.statusText));
		request.send();
		prepare(request);
		return request;
	}`;

it("finds the book's files for requests, and nothing else", async () => {
	// data.json is there under both addresses, since a request may ask by the relative one, while
	// a `Request` knows only the resolved one.
	frame = await ScriptedFrame.open({
		body: "",
		files: {
			"data.json": `{ "a": [1] }`,
			"book:/text/data.json": `{ "a": [1] }`,
			"list.xml": "<list><item/></list>",
		},
		scripts: [
			follow,
			`const json = follow("json", "data.json", () => {}, "json");
			json.onload = () => tell("json", json.response, json.getResponseHeader("Content-Length"), json.responseURL);
			const xml = follow("xml", "list.xml");
			xml.onload = () => tell("xml", xml.responseXML.documentElement.childElementCount);
			follow("missing", "nowhere.txt");
			follow("aborted", "data.json", (request) => request.abort());
			for (const args of [["GET", "a", false], ["POST", "a"], ["FETCH", "a"], ["GET", "https://web.test/"]]) {
				try { new XMLHttpRequest().open(...args) } catch ({ name, message }) { tell("refused", name, message) }
			}
			const data = new XMLHttpRequest();
			data.onload = () => tell("data", data.responseText, XMLHttpRequest.DONE, data.readyState);
			data.open("GET", "data:,text");
			data.send();`,
			`(async () => {
				const answers = await Promise.all(["data.json", "nowhere.txt", "data:,text"].map((url) => fetch(url)));
				tell("fetched", await answers[0].json(), await answers[2].text(), ...answers.map(({ status }) => status));
				const request = new Request("data.json", { headers: { a: "b" } });
				tell("request", request instanceof Request, request.url, await (await fetch(request)).json());
				const early = AbortSignal.abort(), late = new AbortController();
				const results = [fetch("data.json", { signal: early }), fetch("data.json", { signal: late.signal })];
				late.abort();
				tell("stopped", ...(await Promise.allSettled(results)).map(({ reason }) => reason?.name));
			})();`,
		],
	});
	const about = (name: string) => frame.told.filter(([first]) => first === name);
	// Two entries each from "json" and "xml", four refusals, and one each from the other six.
	await until(() => expect(frame.told).toHaveLength(14));
	// `onload` tells before the log does, as that waits for "loadend". The length of 12 is that of
	// the file's text. Numbers in the log are values of `readyState`, starting with the 1 that
	// `open` causes.
	expect(about("json")).toEqual([
		["json", { a: [1] }, "12", "book:/text/data.json"],
		["json", 1, "loadstart", 2, 3, "progress", "progress", 4, "load", "loadend", 200, ""],
	]);
	expect(about("xml")[0]).toEqual(["xml", 1]);
	// Over HTTP a 404 still ends in "load"; a file missing from the book ends in "error" but has
	// the status nevertheless.
	expect(about("missing")).toEqual([["missing", 1, "loadstart", 4, "error", "loadend", 404, "Not Found"]]);
	expect(about("aborted")).toEqual([["aborted", 1, "loadstart", 4, "abort", "loadend", 0, "Aborted"]]);
	// The frame has no file of this name and would refuse it, so data addresses have to be
	// answered within the document.
	expect(about("data")).toEqual([["data", "text", 4, 4]]);
	expect(about("fetched")).toEqual([["fetched", { a: [1] }, "text", 200, 404, 200]]);
	expect(about("request")).toEqual([["request", true, "book:/text/data.json", { a: [1] }]]);
	// The first signal was aborted before the call, the second while the request was under way.
	expect(about("stopped")).toEqual([["stopped", "AbortError", "AbortError"]]);
	// One name for each attempt, in order: a synchronous request, a POST, an unknown method and an
	// address on the web.
	expect(about("refused").map(([, name]) => name)).toEqual([
		"InvalidAccessError",
		"SecurityError",
		"SyntaxError",
		"Error",
	]);
});
