/**
 * Through the first two the reader page talks to the host app; web views put them into every frame. The others reach
 * any server, whatever the document's security policy says.
 */
const wayNames = [
	"__lumestraAndroid",
	"webkit",
	"RTCPeerConnection",
	"webkitRTCPeerConnection",
	"SharedWorker",
] as const;

/** Takes the ways to the host app and past the security policy out of the window, before the book's scripts run in it. */
export function hideWaysOut(): void {
	for (const name of wayNames) {
		if (name in window) {
			// Some web views put the object back when it is only deleted.
			Reflect.deleteProperty(window, name);
			Reflect.defineProperty(window, name, { value: undefined });
		}
	}
}
