import type { CssWorkerJob } from "./CssWorkerJob.ts";
import type { CssWorkerHandle } from "./cssWorker.ts";
import type { IStylesheetPluginDescriptor } from "./stylesheetPluginTypes.ts";

/** The page's side of a plugin that rewrites stylesheets in the worker. */
export interface IStylesheetPlugin {
	/** Asked for when the job runs. */
	getPluginEntry(worker: CssWorkerHandle): IStylesheetPluginDescriptor;
	/** May change the rewritten style attributes before they are handed back. */
	handlePluginResult?(result: unknown, declarationLists: string[], job: CssWorkerJob): void;
	destroy?(): void;
}
