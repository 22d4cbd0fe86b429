// Serves the development host, the reader page and one book.
import { createReadStream, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from "node:fs";
import { createServer } from "node:http";
import { join, normalize } from "node:path";
import { build } from "esbuild";
import { buildReader } from "../scripts/build.mjs";
import { browserFloor } from "../scripts/scriptText.mjs";
import { readZipEntries } from "./zipEntries.mjs";

const hostFolder = join(import.meta.dirname, "host");
const cacheFolder = join(import.meta.dirname, "../.cache");
const types = {
	".css": "text/css",
	".html": "text/html",
	".js": "text/javascript",
	".jpg": "image/jpeg",
	".json": "application/json",
	".png": "image/png",
	".svg": "image/svg+xml",
	".xhtml": "application/xhtml+xml",
};
/** The page finds its host before its own script runs. */
const attachHost = "<script>window.__lumestraAndroid = parent.devHost.attach(window);</script>";

/** Answers the server's origin and a function that ends it. `book` is a file's path. */
export async function serveDevelopmentHost({ book, port = 0, minify = false }) {
	mkdirSync(cacheFolder, { recursive: true });
	// Several servers may run at once, each with its own origin built in.
	const readerFolder = mkdtempSync(join(cacheFolder, "reader-"));
	const removeFolder = () => rmSync(readerFolder, { recursive: true, force: true });
	process.once("exit", removeFolder);
	let hostScript = "";
	const server = createServer((request, response) => {
		try {
			const path = decodeURIComponent(new URL(request.url, "http://host").pathname);
			if (path === "/" || path === "/host.css") {
				const name = path === "/" ? "index.html" : "host.css";
				send(response, typeOf(name), readFileSync(join(hostFolder, name)));
			} else if (path === "/host.js") {
				send(response, "text/javascript", hostScript);
			} else if (path === "/book") {
				createReadStream(book).pipe(response);
			} else if (path === "/reader/reader.html") {
				const page = readFileSync(join(readerFolder, "reader.html"), "utf8");
				send(response, "text/html", page.replace("<script", `${attachHost}<script`));
			} else if (path.startsWith("/reader/")) {
				// As an absolute path it can't climb out of the folder.
				const file = join(readerFolder, normalize(path.slice("/reader".length)));
				send(response, typeOf(path), readFileSync(file));
			} else if (path.startsWith("/datasource/")) {
				sendSlice(response, book, path.split("/").slice(3).map(Number));
			} else if (path.startsWith("/resourceprovider/")) {
				sendEntry(request, response, book, path.split("/").slice(3).join("/"));
			} else {
				throw Object.assign(new Error("not found"), { code: "ENOENT" });
			}
		} catch (error) {
			response.writeHead(error.code === "ENOENT" ? 404 : 500).end(String(error));
		}
	});
	await new Promise((resolve) => server.listen(port, "127.0.0.1", resolve));
	const origin = `http://127.0.0.1:${server.address().port}`;
	try {
		[, hostScript] = await Promise.all([
			buildReader({ minify, folder: readerFolder, privateOrigin: origin }),
			buildHostScript(),
		]);
	} catch (error) {
		server.close();
		throw error;
	}
	const close = async () => {
		await new Promise((resolve) => server.close(resolve));
		removeFolder();
	};
	return { origin, close };
}

async function buildHostScript() {
	const { outputFiles } = await build({
		entryPoints: [join(hostFolder, "main.ts")],
		bundle: true,
		format: "iife",
		target: browserFloor,
		write: false,
	});
	return outputFiles[0].text;
}

function typeOf(path) {
	return types[path.slice(path.lastIndexOf("."))] ?? "application/octet-stream";
}

function send(response, type, body, headers = {}, status = 200) {
	response.writeHead(status, { "Content-Type": type, "Content-Length": Buffer.byteLength(body), ...headers });
	response.end(body);
}

function sendSlice(response, file, [start, end]) {
	response.writeHead(200, { "Content-Length": end - start });
	createReadStream(file, { start, end: end - 1 }).pipe(response);
}

/** A resource of the unpacked book, whole or in part. */
function sendEntry(request, response, file, path) {
	const body = readZipEntry(file, path);
	const [, start, end] =
		/bytes=(\d+)-(\d*)/.exec(request.headers.range ?? request.headers["x-lumestra-range"] ?? "") ?? [];
	const headers = { "Accept-Ranges": "bytes" };
	if (start === undefined) {
		send(response, typeOf(path), request.method === "HEAD" ? "" : body, {
			...headers,
			"Content-Length": body.length,
		});
		return;
	}
	const last = Math.min(end ? Number(end) : body.length - 1, body.length - 1);
	const range = `bytes ${start}-${last}/${body.length}`;
	const name = request.headers.range ? "Content-Range" : "X-Lumestra-Content-Range";
	send(response, typeOf(path), body.subarray(Number(start), last + 1), { ...headers, [name]: range }, 206);
}

const archives = new Map();

function readZipEntry(file, path) {
	const key = `${file} ${statSync(file).mtimeMs}`;
	if (!archives.has(key)) {
		archives.clear();
		archives.set(key, readZipEntries(readFileSync(file)));
	}
	const read = archives.get(key).get(path);
	if (read) {
		return read();
	}
	throw Object.assign(new Error(`no ${path}`), { code: "ENOENT" });
}
