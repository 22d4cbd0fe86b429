/** On iOS a selection begins without asking, so styles have to forbid it. */
export function allowIosSelection(body: Element | null, isAllowed: boolean): void {
	const style = body && "style" in body ? (body as HTMLElement).style : null;
	if (isAllowed) {
		style?.removeProperty("-webkit-user-select");
	} else {
		style?.setProperty("-webkit-user-select", "none", "important");
	}
}
