/**
 * After these the view may have come to rest. The state is among them since a navigation that ends before it was
 * announced has no event for its end.
 */
export const restEventTypes = [
	"navigationEnded",
	"visibleContentRendered",
	"readerViewStateDataChanged",
] as const;
