import type {
	StylesheetPluginName,
	StylesheetPluginOptions,
	StylesheetPluginResults,
} from "../stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "./DocumentResources.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";

/** Changes the styles of one document in place. What a plugin without a result returns is not read. */
export type StylesheetPlugin<Name extends StylesheetPluginName> = (
	styles: DocumentStyles,
	options: StylesheetPluginOptions[Name],
	resources: DocumentResources,
) => Name extends keyof StylesheetPluginResults
	? StylesheetPluginResults[Name] | Promise<StylesheetPluginResults[Name]>
	: unknown;
