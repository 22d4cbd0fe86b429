import type { BookHost } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";
import { element } from "./page.ts";

type TapEvent = { readerDocumentEventState: string; relativeClientX: number };
type KeyEvent = Pick<KeyboardEvent, "key" | "type">;

/** What is tapped for itself: marks, players, all in a field or a button, and whatever is meant with a further key. */
const markOrPlayer = /"(?:frameworkComponent":"READER_VIEW_ANNOTATION|mediaTypeCategory":"(?:audio|video))/;
const control = /"nodeName":"(?:button|input|label|select|textarea)"|"(?:alt|control|meta|shift)":true/;

/** Taps at the edges, arrow keys and the sideways wheel turn pages, swipes do without the app. A dropped file is opened. */
export function connectGestures({ view }: DevHost, book: BookHost): void {
	let hasSelection = false;
	view.on("SelectionChanged", (news: { selectionChangedEvent: { isRange: boolean } }) => {
		hasSelection = news.selectionChangedEvent.isRange;
	});
	view.on("MouseEngineEvent", ({ mouseEngineEvent: tap }: { mouseEngineEvent: TapEvent }) => {
		const text = JSON.stringify(tap);
		// Else it was a link, or the chapter's script answers.
		const isFree =
			tap.readerDocumentEventState === "NOT_PROCESSED" && !markOrPlayer.test(text) && !control.test(text);
		// Where text is scrolled, the next page is the next chapter.
		if (isFree && !hasSelection && !book.viewData.scrollState && Math.abs(tap.relativeClientX - 0.5) > 0.35) {
			book.turnTowards(tap.relativeClientX > 0.5 ? "right" : "left");
		}
	});
	const turnByKey = ({ key, type }: KeyEvent) => {
		if (type === "keydown" && (key === "ArrowRight" || key === "ArrowLeft")) {
			book.turnTowards(key === "ArrowRight" ? "right" : "left");
		}
	};
	view.on("KeyboardEngineEvent", ({ event }: { event: KeyEvent }) => {
		control.test(JSON.stringify(event)) || turnByKey(event);
	});
	addEventListener("keydown", (event) => {
		// Fields, lists and sliders have their own use for arrows.
		const isOwn = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey;
		if (!isOwn && !(event.target as Element).matches("input, select")) {
			turnByKey(event);
		}
	});

	let lastWheelTime = 0;
	const listeners: Partial<GlobalEventHandlers> = {
		ondragover: (event) => event.preventDefault(),
		ondrop(event) {
			event.preventDefault();
			// As if it had been chosen in the bar.
			const file = element<HTMLInputElement>("file");
			file.files = event.dataTransfer?.files ?? null;
			file.dispatchEvent(new Event("change"));
		},
		onwheel({ deltaX, deltaY }) {
			const isSideways = Math.abs(deltaX) > Math.abs(deltaY) && !book.viewData.scrollState;
			// One push sends many events.
			if (isSideways && Date.now() - lastWheelTime > 200) {
				book.turnTowards(deltaX > 0 ? "right" : "left");
			}
			lastWheelTime = Date.now();
		},
	};
	Object.assign(document, listeners);
	// The frames of the book would keep these events for themselves.
	view.on("ModelStateDataChanged", () => {
		const reader = element<HTMLIFrameElement>("device").contentDocument as Document;
		Object.assign(reader, listeners);
		for (const { contentDocument } of reader.querySelectorAll("iframe")) {
			// Chapters with scripts have an origin of their own, and no document for others.
			Object.assign(contentDocument ?? {}, listeners);
		}
	});
}
