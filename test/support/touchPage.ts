import { userEvent } from "vitest/browser";

/** Browsers play sound only on a page that was touched. */
export async function touchPage(): Promise<void> {
	const button = document.createElement("button");
	document.body.append(button);
	await userEvent.click(button);
	button.remove();
}
