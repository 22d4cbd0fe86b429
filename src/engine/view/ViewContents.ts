import {
	CustomReaderViewContent,
	createDefaultLoader,
	type ICustomReaderViewContent,
} from "./CustomReaderViewContent.ts";

/** What a view shows in place of pages; null shows nothing. */
export class ViewContents {
	loading = createDefaultLoader();
	emptyPage: CustomReaderViewContent | null = null;
	loadError: CustomReaderViewContent | null = null;
	rendererMissing: CustomReaderViewContent | null = null;

	set(
		name: "emptyPage" | "loadError" | "rendererMissing",
		content: string | ICustomReaderViewContent | null,
	): void {
		this[name]?.removeFromAll();
		this[name] = content === null ? null : new CustomReaderViewContent(content);
	}

	/** Null brings the spinner back. A view that shows the loading content shows the new one at once. */
	setLoading(content: string | ICustomReaderViewContent | null, hostElement: Element | null): void {
		const isShown = hostElement && this.loading.isIn(hostElement);
		this.loading.removeFromAll();
		this.loading = content === null ? createDefaultLoader() : new CustomReaderViewContent(content);
		if (isShown) {
			this.loading.renderTo(hostElement);
		}
	}

	removeFromAll(): void {
		for (const content of [this.loading, this.emptyPage, this.loadError, this.rendererMissing]) {
			content?.removeFromAll();
		}
	}
}
