import type { ICustomReaderViewContent } from "../../engine/view/CustomReaderViewContent.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";

/** Stands in for a page that failed to load, with a button that loads it again. Both texts are markup. */
export function createCustomContentOnLoadError(
	view: Pick<ReaderView, "refresh">,
	html: string,
	buttonText: string,
): ICustomReaderViewContent {
	const retry = () => view.refresh(true);
	return {
		renderTo(element) {
			// Readable on white pages and on those of the night.
			element.style.color = "#767676";
			element.innerHTML = `${html}<button>${buttonText}</button>`;
			element.querySelector("button")?.addEventListener("click", retry);
		},
		onRemoved(element) {
			element.querySelector("button")?.removeEventListener("click", retry);
		},
	};
}
