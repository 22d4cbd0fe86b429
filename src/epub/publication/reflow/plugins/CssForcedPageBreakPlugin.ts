/*
 * Reads the computed break properties of an element and translates them into the mode of a forced
 * page end, or null if there is none. Installing adds the plugin to the detectors of the engine's
 * configuration.
 */
import type { RfElement } from "../dom/RfElement.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IForcedBreakDetector, IReflowPlugin } from "../reflowPluginTypes.ts";

/**
 * Values that are missing here, such as "auto" and "avoid", force nothing.
 */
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

	/**
	 * The old property is asked only when the newer one yields no mode.
	 */
	detectForcedBreakAfter(element: RfElement): string | null {
		return readBreakMode(element, "breakAfter") ?? readBreakMode(element, "pageBreakAfter");
	}

	detectForcedBreakBefore(element: RfElement): string | null {
		return readBreakMode(element, "breakBefore") ?? readBreakMode(element, "pageBreakBefore");
	}
}

/** The old properties know no sides in some browsers. */
function readBreakMode(element: RfElement, property: string): string | null {
	return breakModes[element.getStyle(property)] ?? null;
}
