/** Puts markup back that was replaced before the chapter was parsed. Scripts and CDATA sections can hold tags, too. */
export function restoreTexts(chapter: Document, replacement: string, original: string): void {
	const texts = document.createTreeWalker(chapter, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION);
	while (texts.nextNode()) {
		const text = texts.currentNode as Text;
		if (text.data.includes(replacement)) {
			text.data = text.data.replaceAll(replacement, original);
		}
	}
}
