/** Through these the reader page talks to the host app. Web views put them into every frame. */
const bridgeNames = ["__lumestraAndroid", "webkit"] as const;

/** Takes the way to the host app out of the window, before the book's scripts run in it. */
export function hideNativeBridge(): void {
	for (const name of bridgeNames) {
		if (name in window) {
			// Some web views put the object back when it is only deleted.
			Reflect.deleteProperty(window, name);
			Reflect.defineProperty(window, name, { value: undefined });
		}
	}
}
