import { createObjectUrl, revokeObjectUrl } from "../../core/platform/objectUrls.ts";
import { RuntimePlatform } from "../../core/platform/RuntimePlatform.ts";

interface Band {
	width: number;
	opacity: number;
	/** Offsets from the inner edge towards the spine, with how dark the band is there. */
	stops: readonly (readonly [offset: number, alpha: number])[];
}

const leftPageBands: readonly Band[] = [
	{
		width: 93,
		opacity: 0.071,
		stops: [
			[0, 0],
			[0.32, 0.333],
			[1, 1],
		],
	},
	{
		width: 28,
		opacity: 0.215,
		stops: [
			[0, 0],
			[0.5, 0.333],
			[1, 1],
		],
	},
];
const rightPageBands: readonly Band[] = [
	{
		width: 93.007,
		opacity: 0.141,
		stops: [
			[0, 0],
			[0.32, 0.333],
			[0.592, 1],
			[1, 0.812],
		],
	},
	{
		width: 22.026,
		opacity: 0.141,
		stops: [
			[0, 0],
			[0.32, 0.333],
			[0.64, 1],
			[1, 0.812],
		],
	},
	{
		width: 10.948,
		opacity: 0.109,
		stops: [
			[0, 0],
			[0.32, 0.333],
			[0.64, 1],
			[1, 0.812],
		],
	},
];

/** Pictures of the shadow that both pages have where they meet. */
export class FoldShadows {
	readonly left: string;
	readonly right: string;

	private constructor() {
		this.left = createPictureUrl(450, 675.37, leftPageBands, "left");
		this.right = createPictureUrl(450.01, 676.76, rightPageBands, "right");
	}

	/** Null where the web view can't show such pictures. */
	static create(): FoldShadows | null {
		return RuntimePlatform.isBlobUrlSupported() ? new FoldShadows() : null;
	}

	destroy(): void {
		revokeObjectUrl(this.left);
		revokeObjectUrl(this.right);
	}
}

function createPictureUrl(
	width: number,
	height: number,
	bands: readonly Band[],
	page: "left" | "right",
): string {
	const isLeft = page === "left";
	// The spine is at the right edge of the left page, and the other way round.
	const direction = isLeft ? 'x1="0" x2="1"' : 'x1="1" x2="0"';
	const gradients = bands.map(({ stops }, index) => {
		const stopElements = stops.map(([offset, alpha]) => `<stop offset="${offset}" stop-opacity="${alpha}"/>`);
		return `<linearGradient id="g${index}" ${direction}>${stopElements.join("")}</linearGradient>`;
	});
	const rects = bands.map((band, index) => {
		const x = isLeft ? width - band.width : 0;
		const size = `x="${x}" width="${band.width}" height="${height}"`;
		return `<rect ${size} fill="url(#g${index})" opacity="${band.opacity}"/>`;
	});
	const picture =
		`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" preserveAspectRatio="none">` +
		`${gradients.join("")}${rects.join("")}</svg>`;
	return createObjectUrl(new Blob([picture], { type: "image/svg+xml" }));
}
