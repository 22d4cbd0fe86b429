/*
 * Runs a form's validation and its submit listeners by script, for clicks on submit buttons and
 * for calls of requestSubmit. Both ways meet in one function, which dispatches a made event and
 * does nothing more with the outcome.
 */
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
		if (form) {
			submit(form, button);
			event.preventDefault();
		}
	});
	HTMLFormElement.prototype.requestSubmit = function (button) {
		submit(this, (button as SubmitButton | undefined) ?? null);
	};
}

function submit(form: HTMLFormElement, submitter: SubmitButton | null): void {
	// The validity check stands last because it shows messages to the reader; a form or button
	// that opts out of validation must not get that far.
	if (form.noValidate || submitter?.formNoValidate || form.reportValidity()) {
		const event = new Event("submit", { bubbles: true, cancelable: true });
		form.dispatchEvent(Object.assign(event, { submitter }));
	}
}

function findSubmitButton(target: EventTarget | null): SubmitButton | null {
	// The click may land on a child of the button, such as an icon, so the search goes up from the
	// target.
	const button = target instanceof Element ? target.closest<SubmitButton>("button, input") : null;
	return button?.type === "submit" || button?.type === "image" ? button : null;
}
