import { PublicationLocalStorage } from "./PublicationLocalStorage.ts";

/**
 * Documents without an origin have none of the platform's storages, and a script that merely names one ends there. What
 * is kept for the session lasts as long as the document; cookies and databases are refused without a failure.
 */
export function replacePlatformStorage(sizeLimit: number): void {
	const { area } = new PublicationLocalStorage("{}", sizeLimit, null);
	Reflect.defineProperty(window, "sessionStorage", { value: area });
	Reflect.defineProperty(document, "cookie", { configurable: true, get: () => "", set: () => {} });
	Reflect.defineProperty(window, "indexedDB", {
		value: { open: refuseDatabase, deleteDatabase: refuseDatabase, databases: async () => [] },
	});
}

/** A request that fails later, as scripts expect it when there is no room. */
function refuseDatabase(): EventTarget {
	const request = Object.assign(new EventTarget(), {
		error: new DOMException("Books can't keep databases", "SecurityError"),
		onerror: null as ((event: Event) => void) | null,
		readyState: "done",
	});
	setTimeout(() => {
		const event = new Event("error", { cancelable: true });
		request.dispatchEvent(event);
		request.onerror?.(event);
	}, 0);
	return request;
}
