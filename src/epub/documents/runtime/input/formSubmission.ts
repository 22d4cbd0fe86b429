import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";

type SubmitButton = HTMLButtonElement | HTMLInputElement;

/**
 * Sandboxed frames send no forms, and so never ask the scripts that check the answers. Here they are asked; nothing
 * is sent.
 */
export function emulateFormSubmission(interceptor: DocumentEventInterceptor): void {
	interceptor.addHandler("click", (event) => {
		const button = event.defaultPrevented ? null : findSubmitButton(event.target);
		const form = button?.disabled ? null : button?.form;
		if (!form) {
			return;
		}
		if (form.noValidate || button?.formNoValidate || form.reportValidity()) {
			form.dispatchEvent(new Event("submit", { bubbles: true, cancelable: true }));
		}
		event.preventDefault();
	});
}

function findSubmitButton(target: EventTarget | null): SubmitButton | null {
	const button = target instanceof Element ? target.closest<SubmitButton>("button, input") : null;
	return button?.type === "submit" || button?.type === "image" ? button : null;
}
