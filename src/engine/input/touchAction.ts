/** The CSS `touch-action` that leaves to the platform only the panning which the renderer allows. */
export function touchActionValue(
	isPanXSupported: boolean,
	isNativePanXAllowed: boolean,
	isNativePanYAllowed: boolean,
): string {
	if (!isPanXSupported) {
		return "manipulation";
	}
	const axes = [isNativePanXAllowed ? "pan-x" : "", isNativePanYAllowed ? "pan-y" : ""];
	return axes.filter(Boolean).join(" ") || "none";
}
