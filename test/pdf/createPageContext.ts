/*
 * Builds the context through which a page asks about its view and reports back to it. Property
 * values and listeners live in the closure of each call, so two contexts share nothing but the
 * view passed in. Tests change a property with set() and read what the page reported from
 * selections.
 */
import { ContentDocumentFlowMode } from "../../src/core/publication/enumerations.ts";
import type { SelectionChangedEngineEvent } from "../../src/engine/events/documentEvents.ts";
import type { ReaderView } from "../../src/engine/view/ReaderView.ts";
import type {
	IRenderableDocumentContext,
	ReaderViewProperties,
	ReaderViewPropertyListener,
} from "../../src/engine/view/renderableTypes.ts";

/** What a page knows of its view, for a page that the test places itself. */
export function createPageContext(
	view: ReaderView,
	flowMode: ContentDocumentFlowMode = ContentDocumentFlowMode.PAGINATED,
) {
	const listeners = new Set<ReaderViewPropertyListener>();
	const selections: (SelectionChangedEngineEvent | null)[] = [];
	const properties: ReaderViewProperties = {
		activeTransform: null,
		clearContentSelection: null,
		contentDocumentEventHandlersEnabled: true,
		contentSelectionEnabled: true,
	};
	const context = {
		// The property name is ignored, so a listener hears about all changes and has to look at
		// the name it is given.
		addReaderViewPropertyChangedListener: (_: string, listener: ReaderViewPropertyListener) =>
			listeners.add(listener),
		removeReaderViewPropertyChangedListener: (_: string, listener: ReaderViewPropertyListener) =>
			listeners.delete(listener),
		// Half of a page of 600 by 800, which the expected positions and canvas widths in the
		// tests rely on.
		getConstrainedPageDimensions: () => ({ width: 300, height: 400 }),
		getReaderView: () => view,
		getRenderer: () => ({ getSupportedFlowModes: () => [flowMode] }),
		getReaderViewOptions: () => view.getOptions(),
		getReaderViewProperty: (name: keyof ReaderViewProperties) => properties[name],
		getRendererRuntime: () => ({ isNativePanXAllowed: () => false, isNativePanYAllowed: () => true }),
		onSelectionChanged: (event: SelectionChangedEngineEvent | null) => selections.push(event),
	} as unknown as IRenderableDocumentContext;
	return {
		context,
		selections,
		set<Name extends keyof ReaderViewProperties>(name: Name, value: ReaderViewProperties[Name]) {
			// Stored before the listeners are called, so that one that asks for the property gets
			// the new value.
			properties[name] = value;
			for (const listener of listeners) {
				listener.onReaderViewPropertyChanged(name, value);
			}
		},
	};
}
