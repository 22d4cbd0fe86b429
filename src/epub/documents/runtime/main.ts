import { ConsoleLogger, Logger } from "../../../core/logging/Logger.ts";
import { IframeRuntimeController } from "./IframeRuntimeController.ts";
import { hideWaysOut } from "./platform/hideWaysOut.ts";

if (isSandboxed()) {
	hideWaysOut();
	Logger.setLogger(new ConsoleLogger());
	new IframeRuntimeController().acceptConnection().catch((error: unknown) => console.error(error));
} else {
	console.error("Non-sandbox mode! Scripted document loading aborted.");
}

/** Outside of a sandbox the book's scripts would reach the reader page. */
function isSandboxed(): boolean {
	try {
		return window.frameElement === null;
	} catch {
		return true;
	}
}
