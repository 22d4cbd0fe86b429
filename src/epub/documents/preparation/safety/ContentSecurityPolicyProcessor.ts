/*
 * Writes a Content-Security-Policy into a document, as a meta element at the start of its head.
 * The policy begins with a fixed list of sources for each kind of resource, and a remote policy
 * adds its own sources to these. Whether there are such additions also decides what the policy
 * says about scripts.
 */
import {
	createHtmlElement,
	firstElementChildOf,
	rootOf,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../../core/platform/BrowserDetector.ts";
import { privateOrigin } from "../../../../core/platform/privateOrigin.ts";
import {
	EpubRemoteResourcePolicyType,
	type ICspDirective,
	type IRemoteResourcePolicy,
} from "../../../contracts.ts";
import { childFrameSources, objectSources } from "../../childFrames.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

/**
 * These names are also the ones that a remote policy can widen: createPolicy looks additions up by
 * them, so an addition for a directive that isn't listed here brings in no source.
 */
const baseDirectives: readonly ICspDirective[] = [
	{ directive: "frame-src", sources: [...childFrameSources] },
	{ directive: "style-src", sources: ["blob:", "data:", "'unsafe-inline'", "'self'"] },
	{
		directive: "media-src",
		sources: ["blob:", "data:", "android-webview-video-poster:", "'self'", privateOrigin, "com.lumestra:"],
	},
	{ directive: "font-src", sources: ["blob:", "data:", "'self'", privateOrigin, "com.lumestra:"] },
	{ directive: "img-src", sources: ["blob:", "data:", "'self'", privateOrigin, "com.lumestra:"] },
];

/** Forbids scripts to a document that shares the origin of the reader's page. */
export class ContentSecurityPolicyProcessor implements IDocumentProcessor {
	readonly #connectDomains: readonly string[];
	readonly #remotePolicy: IRemoteResourcePolicy | null;

	/** Without a remote policy the document gets its resources from the publication only. */
	constructor(
		firefoxCspConnectDomains: readonly string[],
		remotePolicy: IRemoteResourcePolicy | null = null,
	) {
		this.#connectDomains = firefoxCspConnectDomains;
		this.#remotePolicy = remotePolicy;
	}

	async finish(document: Document, recorder: DomMutationRecorder): Promise<void> {
		const root = rootOf(document);
		const head = root && firstElementChildOf(root);
		if (head) {
			const meta = createHtmlElement(document, "meta");
			setAttribute(meta, "http-equiv", "Content-Security-Policy");
			setAttribute(meta, "content", createPolicy(this.#remotePolicy, this.#connectDomains));
			// A policy in a meta element governs only what comes after it, so it has to stand
			// before the head's stylesheets.
			recorder.prepend(meta, head);
		}
	}
}

function createPolicy(remotePolicy: IRemoteResourcePolicy | null, connectDomains: readonly string[]): string {
	const additions = remotePolicy ? getAdditions(remotePolicy) : [];
	const directives = baseDirectives.map(({ directive, sources }) => {
		const added = additions.filter((addition) => addition.directive === directive);
		return writeDirective(directive, [...sources, ...added.flatMap((addition) => addition.sources)]);
	});
	// Pushed after the mapping, so additions can't widen these two. A single addition of any kind
	// turns script-src into 'none'; without one, as with an empty whitelist, it is blob:.
	directives.push(
		writeDirective("script-src", [additions.length > 0 ? "'none'" : "blob:"]),
		writeDirective("object-src", objectSources),
	);
	// Other browsers fall back to default-src for connections, which is blob: alone.
	if (BrowserDetector.isBrowser("Firefox")) {
		directives.push(writeDirective("connect-src", connectDomains));
	}
	return ["default-src blob:;", ...directives].join(" ");
}

function writeDirective(name: string, sources: readonly string[]): string {
	return `${[name, ...sources].join(" ")};`;
}

function getAdditions({ policyType, whitelistDirectives }: IRemoteResourcePolicy): readonly ICspDirective[] {
	switch (policyType) {
		case EpubRemoteResourcePolicyType.ALLOW_ALL:
			// A star doesn't match blob: or data: in a policy, so it joins the base sources and
			// doesn't replace them: font-src then ends in "com.lumestra: *;".
			return baseDirectives.map(({ directive }) => ({ directive, sources: ["*"] }));
		case EpubRemoteResourcePolicyType.WHITELIST:
			return whitelistDirectives;
		default:
			return [];
	}
}
