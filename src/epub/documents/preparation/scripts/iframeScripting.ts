import type { IResourceProvider } from "../../../../core/io/resource.ts";
import { URL } from "../../../../core/url/URL.ts";
import { EpubRemoteResourcePolicyType, type IRemoteResourcePolicy } from "../../../contracts.ts";

/** Whether documents may load anything from the web. Their security policy tells what. */
export function isAnyRemoteAllowed({ policyType }: IRemoteResourcePolicy): boolean {
	return (
		policyType === EpubRemoteResourcePolicyType.ALLOW_ALL ||
		policyType === EpubRemoteResourcePolicyType.WHITELIST
	);
}

/** Whether documents may load at least some resources of this kind from the web. */
export function isRemoteAllowed(
	{ policyType, whitelistDirectives }: IRemoteResourcePolicy,
	directive: string,
) {
	return (
		policyType === EpubRemoteResourcePolicyType.ALLOW_ALL ||
		(policyType === EpubRemoteResourcePolicyType.WHITELIST &&
			whitelistDirectives.some((entry) => entry.directive === directive))
	);
}

/**
 * Whether frames with these sources can be filled only by scripts inside their document: the page itself lets
 * frames load nothing but allowed pages of the web.
 */
export function needScriptingForIframes(
	sources: readonly string[],
	documentUrl: URL,
	provider: IResourceProvider,
	nonScriptedPolicy: IRemoteResourcePolicy,
): boolean {
	if (sources.length === 0) {
		return false;
	}
	return (
		!isRemoteAllowed(nonScriptedPolicy, "frame-src") ||
		sources.some((source) => needsScripting(source, documentUrl, provider))
	);
}

function needsScripting(source: string, documentUrl: URL, provider: IResourceProvider): boolean {
	const absolute = URL.parse(source);
	if (absolute) {
		return absolute.origin === location.origin || !/^https?:$/.test(absolute.protocol);
	}
	const url = URL.parse(source, documentUrl);
	return !url || (provider.acceptsUrl(url) && !provider.isUrlSupportedByBrowser(url));
}
