/*
 * Starts an unseen screen and a WebKit browser that is steered over WebDriver. The name that
 * openDisplay answers is what openWebKit takes as its display, so the screen has to be opened
 * first and closed last. Each browser gets a driver process on its own port; once that answers, a
 * session is opened, and the caller sends requests with paths relative to it.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer } from "node:net";
import { setTimeout } from "node:timers/promises";

/** The reader takes some ways of its own on an iPhone. */
const userAgent =
	"Mozilla/5.0 (iPhone; CPU iPhone OS 18_6 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/26.0 Mobile/15E148 Safari/604.1";

/** Starts a screen that nobody sees, and answers its name. */
export async function openDisplay() {
	// Xvfb picks a free display number itself and writes it to descriptor 3, the fourth entry of
	// stdio. "99" and a line break become ":99".
	const screen = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1600x1200x24"], {
		stdio: ["ignore", "ignore", "ignore", "pipe"],
	});
	const [number] = await once(screen.stdio[3], "data");
	return { name: `:${String(number).trim()}`, close: () => screen.kill() };
}

/** A browser with a driver of its own, since each driver serves a single session. */
export async function openWebKit(binary, display) {
	const port = await findFreePort();
	const driver = spawn("WebKitWebDriver", [`--port=${port}`], {
		stdio: "ignore",
		env: {
			...process.env,
			DISPLAY: display,
			LIBGL_ALWAYS_SOFTWARE: "1",
			WEBKIT_DMABUF_RENDERER_FORCE_SHM: "1",
		},
	});
	const call = async (method, path, body) => {
		const response = await fetch(`http://127.0.0.1:${port}${path}`, {
			method,
			body: body && JSON.stringify(body),
		});
		// The driver wraps results and errors alike in "value", so it is read before the status is
		// looked at.
		const { value } = await response.json();
		if (!response.ok) {
			throw new Error(`${path}: ${JSON.stringify(value)}`);
		}
		return value;
	};
	await waitFor(() => call("GET", "/status"));
	const { sessionId } = await call("POST", "/session", {
		capabilities: {
			alwaysMatch: {
				"webkitgtk:browserOptions": { binary, args: ["--automation", `--user-agent=${userAgent}`] },
			},
		},
	});
	return {
		send: (method, path, body) => call(method, `/session/${sessionId}${path}`, body),
		async close() {
			// A session that is already gone must not keep the driver from being killed.
			await call("DELETE", `/session/${sessionId}`).catch(() => {});
			driver.kill();
		},
	};
}

async function findFreePort() {
	// Port 0 lets the system choose. The server is closed again so that the driver can listen
	// there.
	const server = createServer().listen(0, "127.0.0.1");
	await once(server, "listening");
	const { port } = server.address();
	server.close();
	return port;
}

/**
 * Until the driver listens, requests are refused. Two hundred tries with pauses of 50 ms give it
 * about ten seconds; the last attempt stands outside the try, so its error reaches the caller.
 */
async function waitFor(attempt) {
	for (let tries = 200; tries > 0; tries--) {
		try {
			return await attempt();
		} catch {
			await setTimeout(50);
		}
	}
	return attempt();
}
