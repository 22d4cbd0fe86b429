export const frameHeaderLength = 4;

/** What the first four bytes of an MPEG audio frame say. */
export interface MpegAudioFrameHeader {
	/** Position of the frame's first byte, as its reader counts. */
	readonly startOffset: number;
	/** 1 for MPEG-1, 2 for MPEG-2, 3 for MPEG-2.5. */
	readonly version: 1 | 2 | 3;
	readonly layer: 1 | 2 | 3;
	/** Bits per second; 0 for the free format, whose frames don't tell their length. */
	readonly bitrate: number;
	readonly sampleRate: number;
	readonly padding: boolean;
	/** 3 is a single channel. */
	readonly channelMode: number;
}

/** In kbit/s; the last index is forbidden. */
const bitrates = {
	mpeg1: {
		1: [0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448],
		2: [0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384],
		3: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
	},
	mpeg2: {
		1: [0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256],
		2: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
		3: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
	},
} as const;

const sampleRates = [44_100, 48_000, 32_000];

const versions = [3, null, 2, 1] as const;
const layers = [null, 3, 2, 1] as const;

/** Takes the 32 bits with the first one highest; null when they begin no frame. */
export function parseFrameHeader(bits: number, startOffset: number): MpegAudioFrameHeader | null {
	const version = versions[(bits >>> 19) & 3];
	const layer = layers[(bits >>> 17) & 3];
	const sampleRate = sampleRates[(bits >>> 10) & 3];
	if (bits >>> 21 !== 0x7ff || !version || !layer || sampleRate === undefined) {
		return null;
	}
	const kilobits = bitrates[version === 1 ? "mpeg1" : "mpeg2"][layer][(bits >>> 12) & 15];
	if (kilobits === undefined) {
		return null;
	}
	return {
		startOffset,
		version,
		layer,
		bitrate: kilobits * 1000,
		sampleRate: sampleRate / 2 ** (version - 1),
		padding: (bits & 0x200) !== 0,
		channelMode: (bits >>> 6) & 3,
	};
}

/** Bytes, header included. */
export function getFrameLength({
	version,
	layer,
	bitrate,
	sampleRate,
	padding,
}: MpegAudioFrameHeader): number {
	if (layer === 1) {
		return (Math.floor((12 * bitrate) / sampleRate) + Number(padding)) * 4;
	}
	const divisor = layer === 3 && version !== 1 ? 2 * sampleRate : sampleRate;
	return Math.floor((144 * bitrate) / divisor) + Number(padding);
}

export function getFrameDurationMs({ version, layer, sampleRate }: MpegAudioFrameHeader): number {
	const samples = layer === 1 ? 384 : layer === 3 && version !== 1 ? 576 : 1152;
	return (samples / sampleRate) * 1000;
}
