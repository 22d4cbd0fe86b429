import { BookHost } from "./BookHost.ts";
import { connectGestures } from "./connectGestures.ts";
import { connectMarks } from "./connectMarks.ts";
import { connectPlaces } from "./connectPlaces.ts";
import { connectPlayer } from "./connectPlayer.ts";
import { connectSearch } from "./connectSearch.ts";
import { DevHost } from "./DevHost.ts";
import { logMessages } from "./logMessages.ts";
import { attempt, element, tell } from "./page.ts";

declare global {
	var bookHost: BookHost;
	var devHost: DevHost;
}

const host = new DevHost();
const book = new BookHost(host);
const params = new URLSearchParams(location.search);
Object.assign(window, { bookHost: book, devHost: host });
// Tests do all else themselves.
document.body.classList.toggle("bare", params.has("empty"));
connectGestures(host, book);
element<HTMLIFrameElement>("device").src = "reader/reader.html";
host.ready.then(() => {
	const webClientOptions = { enableNativeDataSourceRequests: params.has("urls") };
	host.engine.notify("Configuration", { useTouchEventsOnIos: false, webClientOptions });
	book.setRenderer("SINGLE_PAGE_SWIPE");
	if (!params.has("empty")) {
		connectPage();
	}
});

async function connectPage(): Promise<void> {
	logMessages(host);
	const listContents = connectPlaces(host, book);
	const closeSearch = connectSearch(host, book);
	const marks = connectMarks(host, book);
	const player = connectPlayer(host);
	const renderer = element<HTMLSelectElement>("renderer");
	const openBook = async (bytes: Blob) => {
		tell("Opening the book");
		const former = book.publicationId;
		// A damaged book ends here, and the one before stays.
		const opened = await book.load(bytes);
		player.close();
		closeSearch();
		marks.close();
		book.close(former);
		book.setRenderer(renderer.value);
		book.setReaderDocuments(opened);
		await book.goToStart();
		tell("");
		element("title").textContent = document.title = book.title;
		element("pages").dir = String(book.viewData.pageProgressionDirection);
		element<HTMLButtonElement>("readAloud").disabled = false;
		marks.load();
		await Promise.all([listContents(), player.openNarration(opened)]);
	};
	let lastOpening: Promise<unknown> = Promise.resolve();
	const open = (bytes?: Blob) => {
		lastOpening = lastOpening.then(() => bytes && attempt(() => openBook(bytes)));
	};
	element<HTMLInputElement>("file").onchange = ({ target }) => open((target as HTMLInputElement).files?.[0]);
	element("readAloud").onclick = () => attempt(() => player.readAloud(book));
	element("next").onclick = () => attempt(() => book.next());
	element("previous").onclick = () => attempt(() => book.previous());
	element("goBack").onclick = () => tell("");
	renderer.onchange = () => book.setRenderer(renderer.value);

	const look = element<HTMLFormElement>("look");
	const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
	const setLook = () => {
		const chosen = new FormData(look);
		const palette = String(chosen.get("palette")) || (systemIsDark.matches ? "night" : "book");
		document.documentElement.dataset.palette = palette;
		book.setLook(Number(chosen.get("size")), palette);
	};
	look.onchange = systemIsDark.onchange = setLook;
	setLook();

	const drawer = element<HTMLInputElement>("showDrawer");
	drawer.checked = localStorage.getItem("drawer") === "open";
	drawer.onchange = () => localStorage.setItem("drawer", drawer.checked ? "open" : "closed");
	element<HTMLInputElement>("showSide").checked = innerWidth > 700;
	// The browser doesn't close a list for a click on the book.
	addEventListener("blur", () => document.querySelector<HTMLElement>(":popover-open")?.hidePopover());
	open(await (await fetch("book")).blob());
}
