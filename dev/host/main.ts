import { BookHost } from "./BookHost.ts";
import { DevHost, type Envelope } from "./DevHost.ts";
import { describeError } from "./describeError.ts";
import { MarkControls } from "./MarkControls.ts";
import { PlayerControls } from "./PlayerControls.ts";
import { PositionDisplay } from "./PositionDisplay.ts";
import { ReadAloudControls } from "./ReadAloudControls.ts";
import { SearchControls } from "./SearchControls.ts";

declare global {
	interface Window {
		devHost: DevHost;
		bookHost: BookHost;
	}
}

const element = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;
const device = element<HTMLIFrameElement>("device");
const status = element("status");
const log = element("log");
const contents = element<HTMLSelectElement>("contents");
const renderer = element<HTMLSelectElement>("renderer");

window.devHost = new DevHost();
window.bookHost = new BookHost(window.devHost);
const host = window.bookHost;
const search = new SearchControls(window.devHost, host);
const position = new PositionDisplay(window.devHost);
const marks = new MarkControls(window.devHost);
const player = new PlayerControls(window.devHost);
const readAloud = new ReadAloudControls(window.devHost, player);

window.devHost.onEnvelope = (direction, envelope) => logEnvelope(direction, envelope);

const newLines: string[] = [];

function logEnvelope(direction: "in" | "out", { type, data, id }: Envelope): void {
	if (data.type === "IViewPointerEngineEventNotification") {
		return;
	}
	// Pieces of the book cross as long texts.
	const shorten = (_: string, value: unknown) => (typeof value === "string" ? value.slice(0, 100) : value);
	const text = JSON.stringify(data, shorten).slice(0, 300);
	if (newLines.length === 0) {
		// Written later, so that the log doesn't slow what it tells of.
		setTimeout(writeLog, 200);
	}
	newLines.push(`${direction === "in" ? "←" : "→"} ${type} ${id} ${text}\n`);
}

function writeLog(): void {
	log.append(...newLines.splice(0));
	while (log.childNodes.length > 300) {
		log.firstChild?.remove();
	}
	log.scrollTop = log.scrollHeight;
}

async function run(action: () => Promise<unknown>): Promise<void> {
	try {
		await action();
		status.textContent = host.title;
	} catch (error) {
		status.textContent = describeError(error) || host.title;
	}
}

let lastOpening: Promise<void> = Promise.resolve();
let lastChoice: Blob | null = null;

/** One book after the other; of those chosen meanwhile only the last. */
function open(bytes: Blob): Promise<void> {
	lastChoice = bytes;
	lastOpening = lastOpening.then(() => (bytes === lastChoice ? openBook(bytes) : undefined));
	return lastOpening;
}

async function openBook(bytes: Blob): Promise<void> {
	status.textContent = "Opening";
	await run(async () => {
		player.close();
		search.close();
		marks.close();
		const book = await host.open(bytes);
		search.load(book);
		// Counting goes on while the book is read; it fails when the book is closed.
		position.start(book).catch(() => {});
		marks.load(host.title);
		contents.replaceChildren(new Option("Contents", ""));
		for (const { depth, label, locator } of await host.fetchContents().catch(() => [])) {
			contents.add(new Option(`${"\u00a0\u00a0".repeat(depth)}${label}`, JSON.stringify(locator)));
		}
		await player.openNarration(book);
		element("readAloud").onclick = () =>
			run(() => readAloud.start(book, () => host.viewData.readingPosition));
		element<HTMLButtonElement>("readAloud").disabled = false;
	});
}

element("next").onclick = () => run(() => host.next());
element("previous").onclick = () => run(() => host.previous());
element<HTMLInputElement>("wide").onchange = () => document.body.classList.toggle("wide");
contents.onchange = () => contents.value && run(() => host.goTo(JSON.parse(contents.value)));
renderer.onchange = () => host.setRenderer(renderer.value);
for (const id of ["fontScale", "palette"]) {
	element(id).onchange = () => {
		host.setLook(
			Number(element<HTMLSelectElement>("fontScale").value),
			element<HTMLSelectElement>("palette").value,
		);
		device.style.background = host.pageColour;
	};
}
element<HTMLInputElement>("file").onchange = ({ target }) => {
	const file = (target as HTMLInputElement).files?.[0];
	return file && open(file);
};
addEventListener("keydown", (event) => host.handleKey(event));

device.src = "reader/reader.html";
const params = new URLSearchParams(location.search);
host.start(undefined, { enableNativeDataSourceRequests: params.has("urls") }).then(async () => {
	if (!params.has("empty")) {
		await open(await (await fetch("book")).blob());
	}
});
