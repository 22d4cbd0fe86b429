/** Moves the first children of one element to the end of another. */
export function moveChildren(from: Element, to: Element, count: number): void {
	for (let moved = 0; moved < count && from.firstChild; moved++) {
		to.appendChild(from.firstChild);
	}
}
