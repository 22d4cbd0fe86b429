import {
	createHtmlElement,
	createText,
	insertNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import runtimeScript from "../runtime/main.ts?embeddedScript";

let textForHtml: string | null = null;

/** Puts the script into a document that speaks for it with the reader page. */
export class IframeRuntimeInjector implements IDocumentProcessor {
	readonly #nonce: string | null;

	/** The nonce is that of the document's security policy, if it asks for one. */
	constructor(nonce: string | null = null) {
		this.#nonce = nonce;
	}

	async finish(document: Document, recorder: DomMutationRecorder, head: Element): Promise<void> {
		injectIframeRuntime(document, recorder, head, this.#nonce);
	}
}

export function injectIframeRuntime(
	document: Document,
	recorder: DomMutationRecorder | null,
	head: Element,
	nonce: string | null = null,
): void {
	const script = createHtmlElement(document, "script");
	setAttribute(script, "data-lumestra-iframe-runtime", "");
	if (nonce !== null) {
		setAttribute(script, "nonce", nonce);
	}
	insertNode(script, createScriptText(document, script), null);
	if (recorder) {
		recorder.append(script, head);
	} else {
		insertNode(head, script, null);
	}
}

/** HTML has no CDATA sections, and reads some of the script's own texts as markup. */
function createScriptText(document: Document, script: Element): Node {
	if (script.tagName !== "SCRIPT") {
		return document.createCDATASection(runtimeScript);
	}
	textForHtml ??= `(new Function(${JSON.stringify(runtimeScript)}))();`;
	return createText(document, textForHtml);
}
