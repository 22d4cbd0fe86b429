import { findAll, findAllInDocument, selectionOf } from "../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { ReaderView } from "../../../engine/view/ReaderView.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";

interface DocumentWithHoles {
	getContext(): IRenderableDocumentContext;
	getReaderDocument(): IEpubReaderDocument;
}

const shortestPauseMs = 300;
const longestPauseMs = 10_000;

/** Of documents that wait for a lost file already. */
const waitingContexts = new WeakSet<IRenderableDocumentContext>();
/** A document that lacks something however often it is laid out must not flicker for ever. */
const pauses = new WeakMap<IEpubReaderDocument, number>();

/**
 * Waits for work that loads what a document shows. A picture or stylesheet that gets lost meanwhile leaves a hole, so the
 * pages are laid out anew when the reader sees them and the file can be had.
 */
export async function healLosses<Result>(
	document: DocumentWithHoles,
	work: Promise<Result>,
): Promise<Result> {
	const resources = document
		.getReaderDocument()
		.getReaderPublication()
		.getSourcePublication()
		.getEpubResourceProvider();
	const lossBefore = resources.getLastLoss();
	const result = await work;
	const fetchAgain = resources.getLastLoss();
	if (fetchAgain && fetchAgain !== lossBefore) {
		refreshWhenHad(document, fetchAgain).catch(logFailure);
	}
	return result;
}

async function refreshWhenHad(
	document: DocumentWithHoles,
	fetchAgain: () => Promise<unknown>,
): Promise<void> {
	const context = document.getContext();
	const readerDocument = document.getReaderDocument();
	const view = context.getReaderView();
	if (waitingContexts.has(context)) {
		return;
	}
	waitingContexts.add(context);
	const firstPause = pauses.get(readerDocument) ?? shortestPauseMs;
	let pause = firstPause;
	let isHad = false;
	while (!isHad) {
		await waitAtMost(pause, context.whenCanceled);
		if (context.isCanceled()) {
			return;
		}
		if (!view.getVisibleReaderDocuments().includes(readerDocument)) {
			pause = firstPause;
		} else if (!isInUse(view)) {
			pause = Math.max(pause, Math.min(2 * pause, longestPauseMs));
			isHad = await fetchAgain().then(
				() => true,
				() => false,
			);
		}
	}
	await new BackgroundWork(view.getReadingSystemEngine()).rest();
	if (!context.isCanceled()) {
		pauses.set(readerDocument, 2 * firstPause);
		view.refresh(true);
	}
}

/** Whether new pages would take from the reader what he has selected or listens to. */
function isInUse(view: ReaderView): boolean {
	const element = view.getElement();
	const frames = element ? (findAll(element, "iframe") as HTMLIFrameElement[]) : [];
	return frames.some(({ contentDocument }) => {
		if (!contentDocument) {
			return false;
		}
		const media = findAllInDocument(contentDocument, "audio, video") as HTMLMediaElement[];
		return selectionOf(contentDocument)?.isCollapsed === false || media.some(({ paused }) => !paused);
	});
}
