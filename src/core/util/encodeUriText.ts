/** Replaces halves of surrogate pairs, which have no UTF-8 form. */
export function toScalarValues(text: string): string {
	return text.replace(/[\uD800-\uDFFF]/gu, "\uFFFD");
}

/** `encodeURIComponent` for any text: that function throws on half of a surrogate pair. */
export function encodeUriText(text: string): string {
	return encodeURIComponent(toScalarValues(text));
}
