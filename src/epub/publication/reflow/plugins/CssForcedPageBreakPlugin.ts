import type { RfElement } from "../dom/RfElement.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IForcedBreakDetector, IReflowPlugin } from "../reflowPluginTypes.ts";

const breakModes: Readonly<Record<string, string>> = {
	always: "page",
	left: "left",
	page: "page",
	recto: "recto",
	right: "right",
	verso: "verso",
};

/** Page ends that the book's style sheets demand. */
export class CssForcedPageBreakPlugin implements IReflowPlugin, IForcedBreakDetector {
	readonly name = "CssForcedPageBreakPlugin";

	install(config: ReflowEngineConfig): void {
		config.forcedBreakDetectors.push(this);
	}

	detectForcedBreakAfter(element: RfElement): string | null {
		return readBreakMode(element, "pageBreakAfter") ?? readBreakMode(element, "breakAfter");
	}

	detectForcedBreakBefore(element: RfElement): string | null {
		return readBreakMode(element, "pageBreakBefore") ?? readBreakMode(element, "breakBefore");
	}
}

function readBreakMode(element: RfElement, property: string): string | null {
	return breakModes[element.getStyle(property)] ?? null;
}
