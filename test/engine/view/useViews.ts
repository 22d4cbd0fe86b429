import { afterEach, beforeEach, vi } from "vitest";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { type OpenView, openView, type ViewParts } from "./openView.ts";

/** Gives the tests of a file views that are closed after each test, and the errors logged during it. */
export function useViews() {
	const opened: OpenView[] = [];
	const logged: string[] = [];
	beforeEach(() => {
		logged.length = 0;
		vi.spyOn(Logger, "logError").mockImplementation((...values) => logged.push(values.join(" ")));
	});
	afterEach(() => {
		vi.useRealTimers();
		for (const view of opened.splice(0)) {
			view.close();
		}
		vi.restoreAllMocks();
	});
	const open = (parts?: ViewParts) => {
		const view = openView(parts);
		opened.push(view);
		return view;
	};
	return { logged, open };
}
