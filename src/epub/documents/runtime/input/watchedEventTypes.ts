/** What a reader does in a document. Its scripts must not hide these events from the reader page. */
export const watchedEventTypes: ReadonlySet<string> = new Set(
	`auxclick blur click copy cut compositionstart compositionupdate compositionend contextmenu dblclick drag dragend
	dragstart dragleave dragover drop focus gotpointercapture keydown keypress keyup lostpointercapture mousedown
	mouseenter mouseleave mousemove mouseover mouseout mouseup paste pointercancel pointerdown pointerenter
	pointerleave pointermove pointerout pointerover pointerup scroll select selectionchange selectstart touchcancel
	touchend touchmove touchstart wheel`.split(/\s+/),
);
