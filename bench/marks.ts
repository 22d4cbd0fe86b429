import type { Page } from "playwright-core";

/** CFIs of words all over a chapter that `createChapter` made of these paragraphs. */
export function createMarks(paragraphs: readonly string[], length: number, distance: number): string[] {
	return paragraphs.flatMap((text, index) =>
		Array.from({ length: Math.floor((text.length - length) / distance) }, (_, mark) => {
			const start = mark * distance;
			// The heading is the first element.
			return `epubcfi(/6/2!/4/${2 * index + 4}/1,:${start},:${start + length})`;
		}),
	);
}

/** Highlights them in the book that is open. */
export async function addMarks(page: Page, marks: readonly string[]): Promise<void> {
	await page.evaluate((cfis) => {
		const { bookHost, devHost } = window;
		const { sourceUrl } = bookHost.viewData.readingPosition as { sourceUrl: string };
		const notify = (type: string, fields: object) =>
			devHost.notify("ANNOTATION_LAYER", type, { layerId: 1, ...fields });
		devHost.notify("VIEW", "IViewCreateAnnotationLayerNotification", { layerId: 1 });
		notify("IAnnotationLayerSetDefaultViewAnnotationOptionsNotification", {
			defaultViewAnnotationOptions: { rangeStyle: { background: "rgba(255, 220, 0, .4)" } },
		});
		notify("IAnnotationLayerCreateViewAnnotationsNotification", {
			viewAnnotationDefs: cfis.map((cfi, viewAnnotationId) => ({
				locator: { sourceUrl, selectors: [cfi] },
				viewAnnotationId,
			})),
		});
	}, marks);
}
