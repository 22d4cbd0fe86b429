import type { IResourceMetadata } from "../../../core/io/resource.ts";
import type { IStylesheetPluginDescriptor } from "./stylesheetPluginTypes.ts";

/** The numbers are those of the messages on the wire. */
export const CssWorkerMessageType = {
	ADD_STYLESHEET: 1,
	BEGIN_DOCUMENT: 2,
	END_DOCUMENT: 3,
	PROCESS_STYLESHEETS: 4,
	SET_DECLARATION_LISTS: 6,
	OPEN_CHANNEL: 7,
	CLOSE_CHANNEL: 8,
	FETCH_BROWSER_URL: 9,
	BROWSER_URL: 10,
	RESOLVE_URL: 11,
	RESOLVED_URL: 12,
	FETCH_TEXT: 13,
	TEXT_RESOURCE: 14,
	FETCH_BYTES: 15,
	BYTES_RESOURCE: 16,
	MATCH_SELECTORS: 17,
	SELECTOR_MATCHES: 18,
} as const;

type Type = typeof CssWorkerMessageType;

/** Every message names the channel that it belongs to: a document's, a publication's or a plugin's. */
interface Message<Name extends keyof Type> {
	type: Type[Name];
	channelId: number;
}

export interface AddStylesheetMessage extends Message<"ADD_STYLESHEET"> {
	/** Null for a linked stylesheet, which the worker fetches. */
	css: string | null;
	index: number;
	url: string;
}

export interface BeginDocumentMessage extends Message<"BEGIN_DOCUMENT"> {
	documentUrl: string;
}

export interface ProcessStylesheetsMessage extends Message<"PROCESS_STYLESHEETS"> {
	compiledStylesheetsAsUrls: boolean;
	passes: { pluginEntries: IStylesheetPluginDescriptor[] }[];
}

export interface SetDeclarationListsMessage extends Message<"SET_DECLARATION_LISTS"> {
	items: string[];
}

export interface OpenChannelMessage extends Message<"OPEN_CHANNEL"> {
	blobUrlSupported: boolean;
	resourceProviderChannelId: number;
}

export type CssWorkerNotification =
	| AddStylesheetMessage
	| BeginDocumentMessage
	| Message<"END_DOCUMENT">
	| SetDeclarationListsMessage
	| OpenChannelMessage
	| Message<"CLOSE_CHANNEL">;

/** What the worker made of one document's styles: texts, or URLs when these were asked for. */
export interface ProcessedStylesheets {
	/** One entry for each plugin, counted through all passes. */
	pluginResults: unknown[];
	declarationLists: string[];
	extraCssBefore: string;
	extraCssAfter: string;
	stylesheets: string[];
}

export interface FetchBrowserUrlMessage extends Message<"FETCH_BROWSER_URL"> {
	href: string;
	baseUrl: string;
	accept: string[];
}

export interface ResolveUrlMessage extends Message<"RESOLVE_URL"> {
	href: string;
	baseUrl: string;
}

export interface FetchResourceMessage extends Message<"FETCH_TEXT" | "FETCH_BYTES"> {
	/** Absolute. */
	url: string;
	accept: string[];
}

export interface MatchSelectorsMessage extends Message<"MATCH_SELECTORS"> {
	selectors: string[];
}

/** What the worker asks of the page. */
export type CssWorkerRequest =
	FetchBrowserUrlMessage | ResolveUrlMessage | FetchResourceMessage | MatchSelectorsMessage;

export interface BrowserUrlMessage extends Message<"BROWSER_URL"> {
	data: string;
}

export interface ResolvedUrlMessage extends Message<"RESOLVED_URL"> {
	url: string;
	/** The publication's resource provider is the one to ask for the URL. */
	accepted: boolean;
	/** The web view can load the URL itself. */
	supportedByBrowser: boolean;
}

export interface TextResourceMessage extends Message<"TEXT_RESOURCE"> {
	data: string;
	metadata: IResourceMetadata;
}

export interface BytesResourceMessage extends Message<"BYTES_RESOURCE"> {
	data: Uint8Array;
	metadata: IResourceMetadata;
}

export interface SelectorMatchesMessage extends Message<"SELECTOR_MATCHES"> {
	selectorsEnabled: boolean[];
}
