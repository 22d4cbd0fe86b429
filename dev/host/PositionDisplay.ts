/*
 * Shows how far the reader has come, in pages for a PDF and in characters otherwise. start
 * requests a timeline for the opened book, and #show turns the latest reading position into a
 * place on it. Position and timeline may arrive in either order, so #show is called after both and
 * does nothing until it has the two.
 */
import type { BookHost } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";

type Book = Awaited<ReturnType<BookHost["open"]>>;

interface Timeline {
	serializedData: string;
	timelineLength: number;
	unit: string;
}

/** Tells the place of the page in the book, such as "character 1,234 of 56,789". */
export class PositionDisplay {
	readonly #host: DevHost;
	readonly #output = document.getElementById("position") as HTMLElement;
	/** Each book gets a timeline of its own. */
	#timelineId = 0;
	#timeline: Timeline | null = null;
	#readingPosition: unknown = null;

	constructor(host: DevHost) {
		this.#host = host;
		host.listen((notification) => {
			if (notification.readingPositionChanged) {
				this.#readingPosition = (notification.viewData as { readingPosition: unknown }).readingPosition;
				// Fails when the book is closed meanwhile.
				this.#show().catch(() => {});
			} else if (
				notification.type === "IReaderPublicationContentPositionTimelineCreateProgressNotification" &&
				notification.timelineId === this.#timelineId
			) {
				this.#output.textContent = `Counting ${Math.round(100 * Number(notification.progress))} %`;
			}
		});
	}

	/** Counts a book once, and keeps what the reader page answers for the next time. */
	async start({ publication, publicationId, readerPublication }: Book): Promise<void> {
		this.#timeline = null;
		// Raised before the request, so that progress and answers for the former book no longer
		// match.
		this.#timelineId++;
		this.#output.textContent = "";
		const timelineId = this.#timelineId;
		const key = `timeline ${readerPublication.defaultLocatorUrl}`;
		const isPdf = publication.type === "PDF";
		const type = `IReaderPublicationCreate${isPdf ? "Pdf" : "Epub"}ContentPositionTimelineRequest`;
		const timeline = await this.#host.request<Record<string, unknown> & Timeline>(
			"READER_PUBLICATION",
			type,
			{
				options: { unit: isPdf ? "PAGES" : "CHARACTERS", serializedData: localStorage.getItem(key) ?? "" },
				publicationId,
				readerDocumentIndexes: readerPublication.spine.map((_, index) => index),
				timelineId,
			},
		);
		// Stored before the check below: a count that ends after another book was started is still
		// kept, under its own key.
		localStorage.setItem(key, timeline.serializedData);
		if (timelineId === this.#timelineId) {
			this.#timeline = timeline;
			await this.#show();
		}
	}

	async #show(): Promise<void> {
		const timeline = this.#timeline;
		const locator = this.#readingPosition;
		if (!timeline || !locator) {
			return;
		}
		const { timelinePosition } = await this.#host.request<{ timelinePosition: number }>(
			"CONTENT_POSITION_TIMELINE",
			"IContentPositionTimelineFetchTimelinePositionRequest",
			{ locator, timelineId: this.#timelineId },
		);
		// The reader may have gone on meanwhile.
		if (locator === this.#readingPosition && timeline === this.#timeline) {
			// "CHARACTERS" becomes "character".
			const unit = timeline.unit.toLowerCase().replace(/s$/, "");
			// Positions count from 0, places from 1: with a length of 100, position 0 shows 1 and
			// 99 shows 100. The limit keeps position 100 from showing 101.
			const place = Math.min(timelinePosition + 1, timeline.timelineLength);
			this.#output.textContent = `${unit} ${place.toLocaleString()} of ${timeline.timelineLength.toLocaleString()}`;
		}
	}
}
