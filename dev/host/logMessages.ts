import type { DevHost } from "./DevHost.ts";
import { create, element } from "./page.ts";

/** Lists the last messages, or those of one kind. A click shows one in full. */
export function logMessages(host: DevHost): void {
	const log = element("log");
	const kind = element<HTMLSelectElement>("kind");
	const filter = (entry: Element) => entry.toggleAttribute("hidden", !entry.className.startsWith(kind.value));
	kind.onchange = () => Array.from(log.children, filter);
	host.onEnvelope = (direction, { data: { base64, ...data }, id, type }) => {
		if (data.type !== "IViewPointerEngineEventNotification") {
			// Pieces of the book would soon fill the memory.
			const message = base64 ? { ...data, base64: `${String(base64).length} characters` } : data;
			const title = create("summary", {}, `${direction === "in" ? "←" : "→"} ${id} ${data.type}`);
			const text = create("pre", {});
			const entry = create("details", { className: type }, title, text);
			entry.ontoggle = () => text.replaceChildren(JSON.stringify(message, null, 2));
			filter(entry);
			log.prepend(entry);
			log.children[300]?.remove();
		}
	};
}
