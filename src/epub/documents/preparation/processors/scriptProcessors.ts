import { attributesOf, dropAttribute, setAttributeNS } from "../../../../core/dom/documentMembers.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { redirectLocationAssignments } from "../scripts/locationAssignments.ts";

const xmlnsNamespace = "http://www.w3.org/2000/xmlns/";

/** Takes the scripts out of a document and keeps them. */
export class ScriptExtractor implements IDocumentProcessor {
	readonly #scripts: Element[] = [];

	/** In document order. */
	getScripts(): readonly Element[] {
		return this.#scripts;
	}

	enterElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		if (localName === "script") {
			this.#scripts.push(element);
			recorder.remove(element);
		}
	}
}

/** Moves scripts in attributes to where the browser doesn't run them. */
export class InlineScriptProcessor implements IDocumentProcessor {
	#hasInlineScripts = false;

	hasInlineScripts(): boolean {
		return this.#hasInlineScripts;
	}

	leaveElement(element: Element, localName: string): void {
		if (localName === "script") {
			// Taken out already. Where it runs, its own handlers may, too.
			return;
		}
		for (const attribute of Array.from(attributesOf(element))) {
			if (isScript(attribute)) {
				this.#hasInlineScripts = true;
				moveAttribute(element, attribute);
			}
		}
	}
}

function isScript({ localName, namespaceURI, value }: Attr): boolean {
	return namespaceURI !== xmlnsNamespace && (/^on/i.test(localName) || urlScheme(value) === "javascript");
}

function moveAttribute(element: Element, attribute: Attr): void {
	const { localName, namespaceURI, value } = attribute;
	dropAttribute(element, attribute);
	try {
		const script = redirectLocationAssignments(value);
		setAttributeNS(element, namespaceURI, `data-lumestra-inline-script-${localName}`, script);
	} catch {
		// The HTML parser reads names that can't be written. They are no event handlers, so none is lost.
	}
}
