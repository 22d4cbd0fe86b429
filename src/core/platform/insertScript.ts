/**
 * Runs a script that lies beside the reader page. Fetching would fail in pages from custom schemes, script elements
 * don't. Also settles when there is no such script: look for what it brings.
 */
export async function insertScript(path: string): Promise<void> {
	const script = document.createElement("script");
	script.src = path;
	await new Promise<unknown>((resolve) => {
		script.onload = resolve;
		script.onerror = resolve;
		document.head.append(script);
	});
	script.remove();
}
