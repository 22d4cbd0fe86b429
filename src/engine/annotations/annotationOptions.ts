import { copyOptions } from "../../core/options/mergeOptions.ts";
import type {
	IReaderViewAnnotationLayerOptions,
	IReaderViewAnnotationOptions,
} from "../contracts/annotations.ts";

export const defaultAnnotationOptions: IReaderViewAnnotationOptions = {
	containerClassName: "",
	containerStyle: {},
	positionClassName: "",
	positionStyle: {},
	rangeClassName: "",
	rangeStyle: {},
};

export const defaultAnnotationLayerOptions: IReaderViewAnnotationLayerOptions = {
	layerClassName: "",
	layerStyle: {},
	annotationInputEngineEventsEnabled: false,
	zIndex: 0,
};

/**
 * The current options with the given ones in their place. A style record replaces the one before it whole, so that
 * its properties can be got rid of; null brings a default back.
 */
export function replaceOptions<Options extends object>(
	given: Partial<Options>,
	current: Options,
	defaults: Options,
): Options {
	const replaced = { ...current };
	for (const key of Object.keys(defaults) as (keyof Options)[]) {
		if (key in given) {
			replaced[key] = copyOptions(given[key] ?? defaults[key]);
		}
	}
	return replaced;
}
