import { hasAttribute, setAttribute } from "../../../../core/dom/documentMembers.ts";

/** Such as converters of Markdown write. Elsewhere, boxes can only serve scripts and styles. */
const taskBox =
	":is(li, li > p:first-child, li > label:first-child, li > p:first-child > label:first-child) > input[type=checkbox i]:first-child";
const frame =
	"display: inline-block; box-sizing: border-box; width: 0.8em; height: 0.8em; margin-inline-end: 0.3em; border: 0.07em solid; vertical-align: -0.05em";
const line = "transparent 44%, currentColor 44%, currentColor 56%, transparent 56%";
const cross = `background: linear-gradient(45deg, ${line}), linear-gradient(-45deg, ${line})`;

/** Whether the element is the field at the start of a task in a list. */
export function isTaskBox(element: Element): boolean {
	return Element.prototype.matches.call(element, taskBox);
}

/** The element looks like its field then, whatever it is called: with a cross where the task is done. */
export function drawTaskBox(box: Element): void {
	const isDone = hasAttribute(box, "checked");
	setAttribute(box, "style", isDone ? `${frame}; ${cross}` : frame);
	setAttribute(box, "role", "checkbox");
	setAttribute(box, "aria-checked", String(isDone));
}
