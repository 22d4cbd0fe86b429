import {
	childNodesOf,
	createHtmlElement,
	firstChildOf,
	getAttribute,
	insertNode,
	isElement,
	localNameOf,
	removeNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { privateOrigin } from "../../../core/platform/privateOrigin.ts";
import { EpubRemoteResourcePolicyType, type IRemoteResourcePolicy } from "../../contracts.ts";
import { objectSources } from "../childFrames.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";

const policyName = "Content-Security-Policy";
const inlineCode = "'unsafe-inline' 'unsafe-eval'";

/** What each kind of resource may come from, beside the document itself and the book. */
const directives: readonly (readonly [name: string, sources: string])[] = [
	["child-src", ""],
	["frame-src", ""],
	["connect-src", inlineCode],
	["default-src", ""],
	["font-src", ""],
	["img-src", "android-webview-video-poster:"],
	["media-src", ""],
	["object-src", ""],
	["script-src", inlineCode],
	["style-src", inlineCode],
];

/**
 * Lets the scripts of a document run, and keeps it off the web unless the host allows that. With a nonce only those
 * scripts run that have it.
 */
export class ScriptedContentSecurityPolicyProcessor implements IDocumentProcessor {
	readonly #remotePolicy: IRemoteResourcePolicy;
	readonly #nonce: string | null;

	constructor(remotePolicy: IRemoteResourcePolicy, nonce: string | null = null) {
		this.#remotePolicy = remotePolicy;
		this.#nonce = nonce;
	}

	async finish(document: Document, recorder: DomMutationRecorder, head: Element): Promise<void> {
		setScriptedContentSecurityPolicy(document, recorder, head, this.#remotePolicy, this.#nonce);
	}
}

/** Takes the place of other policies in the head. Browsers heed a policy only there. */
export function setScriptedContentSecurityPolicy(
	document: Document,
	recorder: DomMutationRecorder | null,
	head: Element,
	remotePolicy: IRemoteResourcePolicy,
	nonce: string | null = null,
): void {
	for (const child of Array.from(childNodesOf(head))) {
		if (
			isElement(child) &&
			localNameOf(child) === "meta" &&
			getAttribute(child, "http-equiv") === policyName
		) {
			removeNode(child);
		}
	}
	const meta = createHtmlElement(document, "meta");
	setAttribute(meta, "http-equiv", policyName);
	setAttribute(meta, "content", nameReaderOrigin(createScriptedContentSecurityPolicy(remotePolicy, nonce)));
	if (recorder) {
		recorder.prepend(meta, head);
	} else {
		insertNode(head, meta, firstChildOf(head));
	}
}

/** Safari, where these documents have data URLs, takes 'self' in them for every address that begins with "https:". */
function nameReaderOrigin(policy: string): string {
	return location.protocol === "https:" ? policy.replaceAll("'self'", location.origin) : policy;
}

export function createScriptedContentSecurityPolicy(
	{ policyType, whitelistDirectives }: IRemoteResourcePolicy,
	nonce: string | null = null,
): string {
	const isWebAllowed = policyType === EpubRemoteResourcePolicyType.ALLOW_ALL;
	const additions = new Map(
		policyType === EpubRemoteResourcePolicyType.WHITELIST
			? whitelistDirectives.map(({ directive, sources }) => [directive, ` ${sources.join(" ")}`])
			: [],
	);
	return directives
		.map(([name, sources]) => {
			if (nonce !== null && name === "script-src") {
				// In HTML the reader's own script stands as a text that it has evaluated.
				return `${name} 'nonce-${nonce}' 'unsafe-eval'`;
			}
			if (nonce !== null && name === "object-src") {
				return `${name} ${objectSources.join(" ")}`;
			}
			const web = isWebAllowed ? "* " : "";
			const book = isWebAllowed ? "" : ` ${privateOrigin} com.lumestra:`;
			return `${name} 'self' blob: data: ${web}${sources}${book}${additions.get(name) ?? ""}`;
		})
		.join("; ");
}
