export const LengthUnit = {
	CSS_PIXELS: "CSS_PIXELS",
	/** Of a reference length. */
	PERCENT: "PERCENT",
	DEVICE_PIXELS: "DEVICE_PIXELS",
} as const;
export type LengthUnit = (typeof LengthUnit)[keyof typeof LengthUnit];

export interface Length {
	value: number;
	unit: LengthUnit;
}

export class LengthUtils {
	/** NaN for a unit that isn't known: lengths come from the host too. */
	static getLengthAsCssPixels(length: Length, referenceLength: number): number {
		switch (length.unit) {
			case LengthUnit.CSS_PIXELS:
				return length.value;
			case LengthUnit.PERCENT:
				return Math.round((length.value * referenceLength) / 100);
			case LengthUnit.DEVICE_PIXELS:
				return Math.round(length.value) / window.devicePixelRatio;
			default:
				return Number.NaN;
		}
	}
}
