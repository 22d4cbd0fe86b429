/*
 * Joins the reader view to the host: events of the view go out as notifications, and notifications
 * and requests that come in are looked up by type in two tables. The constructor builds the
 * helpers that listen to the view, then the forwarding of events, then both tables, which share
 * the one MainViewElement.
 */
import type { IReaderPublication } from "../../engine/contracts/publication.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { AnnotationLayerChannel } from "../AnnotationLayerChannel.ts";
import { BridgeChannel } from "../BridgeChannel.ts";
import type { BridgePayload, ChannelId } from "../envelopes.ts";
import { createResponse, rejectUnexpectedRequest } from "../responses.ts";
import type { SyncMediaChannel } from "../SyncMediaChannel.ts";
import { warnOfUnexpectedNotification } from "../unexpectedNames.ts";
import { MainViewElement } from "./MainViewElement.ts";
import { PageProgression } from "./PageProgression.ts";
import { createCustomContentOnLoadError } from "./retryContent.ts";
import { ViewFocus } from "./ViewFocus.ts";
import { createViewCommands } from "./viewCommands.ts";
import { forwardViewEvents } from "./viewEvents.ts";
import { createViewRequests } from "./viewRequests.ts";

/** The host's window onto the one reader view of the page. */
export class ViewChannel extends BridgeChannel {
	readonly #commands: ReturnType<typeof createViewCommands>;
	readonly #requests: ReturnType<typeof createViewRequests>;

	constructor(
		view: ReaderView,
		readerPublications: ReadonlyMap<number, IReaderPublication>,
		syncMediaChannel: SyncMediaChannel,
		annotationLayerChannel: AnnotationLayerChannel,
	) {
		super();
		// These listen to the view too, and have to do so before the host hears of its events.
		const element = new MainViewElement(view);
		const focus = new ViewFocus(view);
		const pageProgression = new PageProgression(view);
		// Has to stay below the helpers if listeners run in the order they were added: a host that
		// asks for page numbers on hearing of a finished count then finds them stored by
		// PageProgression.
		forwardViewEvents(view, (message) => this.sendNotification(message));
		this.#commands = createViewCommands(
			view,
			element,
			readerPublications,
			annotationLayerChannel,
			syncMediaChannel,
		);
		this.#requests = createViewRequests({ element, focus, pageProgression, view });
		// Holds until the host sends content of its own for failed pages.
		view.setContentOnLoadError(
			createCustomContentOnLoadError(view, "<p>An error occurred while loading this page.</p>", "Retry"),
		);
	}

	getChannelId(): ChannelId {
		return "VIEW";
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		// An unknown type ends in a warning, as a notification has no answer that could carry an
		// error.
		const command = this.#commands.get(payload.type) ?? warnOfUnexpectedNotification;
		command(payload);
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		const request = this.#requests.get(payload.type);
		// The await takes plain values and promises alike. Whatever a request throws, at once or
		// later, rejects the promise of this method.
		return request ? createResponse(payload, await request(payload)) : rejectUnexpectedRequest(payload);
	}
}
