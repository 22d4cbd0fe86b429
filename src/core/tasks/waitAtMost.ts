/** Ends with the work or with the time, whichever ends first. Fails only when the work fails in time. */
export async function waitAtMost(milliseconds: number, work: unknown): Promise<void> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const patience = new Promise((resolve) => {
		timer = setTimeout(resolve, milliseconds);
	});
	try {
		await Promise.race([work, patience]);
	} finally {
		clearTimeout(timer);
	}
}
