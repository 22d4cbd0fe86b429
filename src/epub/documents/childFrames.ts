import { URL } from "../../core/url/URL.ts";
import { EpubRemoteResourcePolicyType, type IRemoteResourcePolicy } from "../contracts.ts";

/*
 * What the frames inside a book's document may do. Nothing here asks the page or the document around them, so that
 * documents of any origin get the same answers.
 */

/**
 * The rights of such frames. Whatever they load first, a refresh or a frame of their own can bring them to the reader's
 * origin. Without "allow-same-origin" a page has no access to the reader and its native bridge even there.
 */
export const childFrameRights = [
	"allow-scripts",
	"allow-forms",
	"allow-popups",
	"allow-modals",
	"allow-presentation",
] as const;

/** For a document's security policy, before what the host adds. With 'self' frames could load the book's raw chapters. */
export const childFrameSources: readonly string[] = ["blob:", "data:"];
/** Objects can be frames too, and no sandbox holds them. */
export const objectSources: readonly string[] = ["'none'"];

const allowedSchemes: ReadonlySet<string> = new Set(["http:", "https:", "data:"]);

/**
 * The address that a frame may load; null when it must stay empty. A security policy stops a page only after the browser
 * has connected, and the name of a server can tell which copy of a book is being read.
 */
export function findChildFrameAddress(
	src: string,
	documentUrl: string,
	readerOrigin: string,
	remotePolicy: IRemoteResourcePolicy,
): string | null {
	const url = src ? URL.parse(src, URL.parse(documentUrl) ?? undefined) : null;
	const isAllowed =
		url !== null &&
		allowedSchemes.has(url.protocol) &&
		url.origin !== readerOrigin &&
		getRemoteSources(remotePolicy).some((source) => covers(source, url));
	return isAllowed ? url.href : null;
}

function getRemoteSources({ policyType, whitelistDirectives }: IRemoteResourcePolicy): string[] {
	switch (policyType) {
		case EpubRemoteResourcePolicyType.ALLOW_ALL:
			return ["*"];
		case EpubRemoteResourcePolicyType.WHITELIST:
			return whitelistDirectives.flatMap(({ directive, sources }) =>
				directive === "frame-src" ? sources : [],
			);
		default:
			return [];
	}
}

/**
 * Compares schemes and names of servers; the browser looks at the rest. A data page can lead anywhere, so it takes a
 * source for everything or one for data.
 */
function covers(source: string, { hostname, protocol }: URL): boolean {
	const host = source.toLowerCase().replace(/^[a-z][a-z\d+.-]*:\/\/|[:/].*$/g, "");
	if (host === "*" || source === protocol) {
		return true;
	}
	return host.startsWith("*.") ? hostname.endsWith(host.slice(1)) : host !== "" && host === hostname;
}
