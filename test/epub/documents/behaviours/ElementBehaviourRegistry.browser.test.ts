/*
 * Checks in which order the registry calls the behaviours of matching elements, and that an
 * exception in one does not stop the others. Three factories write each call to a shared list,
 * while a logger put in for the test collects the warnings.
 */
import { expect, it } from "vitest";
import { type ILogger, Logger } from "../../../../src/core/logging/Logger.ts";
import {
	ElementBehaviourRegistry,
	type IElementBehaviour,
} from "../../../../src/epub/documents/behaviours/ElementBehaviourRegistry.ts";

it("leads the behaviours through a document's life, in order and whatever one of them does", () => {
	const calls: string[] = [];
	const registry = new ElementBehaviourRegistry();
	const add = (name: string, localName: string, single: boolean, priority?: number, fails = false) => {
		const call = (phase: string, element: Element) => () => {
			calls.push(`${phase} ${name}${element.id}`);
			if (fails) {
				throw new Error(phase);
			}
		};
		registry.addBehaviourFactory({
			createBehaviour: (element): IElementBehaviour => ({
				...(priority === undefined ? {} : { priority }),
				show: call("show", element),
				detach: call("detach", element),
			}),
			matchesElement: (_element, elementName) => elementName === localName,
			isSingleUse: () => single,
		});
	};
	// A missing priority goes before -1, so the div comes last although it was added first and is
	// the outermost element.
	add("last", "div", true, -1);
	add("failing", "p", false, undefined, true);
	add("first", "p", true);
	const root = document.createElement("div");
	root.innerHTML = `<p id="1"></p><section><p id="2"></p></section>`;

	const previous = Logger.getInstance();
	const warnings: unknown[] = [];
	Logger.setLogger({
		...previous,
		logWarning: (value: unknown) => warnings.push(value),
	} as unknown as ILogger);
	try {
		// Single use is counted per load: in both rounds "first" serves only the first paragraph.
		for (let load = 0; load < 2; load++) {
			calls.length = 0;
			registry.applyToElementTree(root);
			registry.attach();
			registry.show();
			expect(calls).toEqual(["show failing1", "show first1", "show failing2", "show last"]);
			registry.detach();
			// After detach there is nothing left to show, so this must add no call to the list.
			registry.show();
			expect(calls.slice(4)).toEqual(["detach failing1", "detach first1", "detach failing2", "detach last"]);
		}
		// Two elements fail in show and in detach, in each of two loads: 2 * 2 * 2 = 8.
		expect(warnings).toHaveLength(8);
	} finally {
		Logger.setLogger(previous);
	}
});
