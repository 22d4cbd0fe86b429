declare const LUMESTRA_PRIVATE_ORIGIN: string | undefined;

/**
 * The https origin under which the host app answers requests for book resources itself. A build setting,
 * since the host must intercept the same origin; the name under ".invalid" can never lead to a real server.
 */
export const privateOrigin: string =
	typeof LUMESTRA_PRIVATE_ORIGIN === "string"
		? LUMESTRA_PRIVATE_ORIGIN
		: "https://appinternal.lumestra.invalid";
