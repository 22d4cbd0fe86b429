/*
 * Checks the path of an event through EngineEventBus: from internal listeners to the sync media
 * player, the annotation layer, the view and the engine, and then to the default action, here a
 * navigation by the view. Each level has its own listener registry, and the listeners write the
 * level's name into one list, so order and cut-offs can be read from it. The logger is replaced
 * during each test, because failures in listeners and navigations are expected to end up there.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Locator } from "../../../src/core/locators/Locator.ts";
import { type ILogger, Logger } from "../../../src/core/logging/Logger.ts";
import type { IReaderDocument } from "../../../src/engine/contracts/publication.ts";
import { EngineError } from "../../../src/engine/EngineError.ts";
import { NavigationIntentEngineEvent } from "../../../src/engine/events/documentEvents.ts";
import type { EngineEvent } from "../../../src/engine/events/EngineEvent.ts";
import { EngineEventBus } from "../../../src/engine/events/EngineEventBus.ts";
import { EngineEventListenerRegistry } from "../../../src/engine/events/EngineEventListenerRegistry.ts";

const type = "navigationIntent";
const levelNames = ["internal", "player", "layer", "view", "engine"] as const;
const shownDocument = {} as IReaderDocument;

function createLevels(onEvent: (level: string, event: EngineEvent) => void) {
	const heard: string[] = [];
	const registries = levelNames.map((level) => {
		const registry = new EngineEventListenerRegistry();
		// The first listener can act on the event through onEvent. The second one only notes that
		// it was reached, which shows whether the rest of a level is still served.
		registry.add(type, (event) => {
			heard.push(level);
			onEvent(level, event);
		});
		registry.add(type, { handleEngineEvent: () => heard.push(`${level}2`) });
		// Bound because the bus calls it on this plain object, not on the registry.
		return { getEngineEventListeners: registry.get.bind(registry), registry };
	});
	const [internal, syncMediaPlayer, annotationLayer, view, engine] = registries as [
		(typeof registries)[0],
		(typeof registries)[0],
		(typeof registries)[0],
		(typeof registries)[0],
		(typeof registries)[0],
	];
	const goTo = vi.fn(() => Promise.resolve());
	const readerView = { ...view, getName: () => "main", getReaderDocuments: () => [shownDocument], goTo };
	const bus = new EngineEventBus({ ...engine, getInternalEngineEventListeners: () => internal.registry });
	// A navigation event does not get a player and a layer from its constructor call here, so they
	// are added for one event to pass all five levels.
	const createEvent = (cancelable = true, readerDocument = shownDocument) =>
		Object.assign(
			new NavigationIntentEngineEvent({
				cancelable,
				locator: new Locator("book:1", []),
				readerDocument,
				readerView,
			}),
			{ syncMediaPlayer, annotationLayer },
		);
	return { bus, createEvent, goTo, heard };
}

let log: ILogger;
const logged: unknown[] = [];

beforeEach(() => {
	// The logger is shared by the whole program, so the present one is kept and put back
	// afterwards.
	log = Logger.getInstance();
	logged.length = 0;
	Logger.setLogger({ logError: (...values) => logged.push(...values), logInfo() {}, logWarning() {} });
});
afterEach(() => {
	Logger.setLogger(log);
});

describe("delivery", () => {
	const everyone = levelNames.flatMap((level) => [level, `${level}2`]);
	const upTo = (last: string) => everyone.slice(0, everyone.indexOf(last) + 1);

	// Preventing the default lets everyone hear the event but stops the navigation, unless the
	// event is not cancelable. Stopping propagation still serves the second listener of the same
	// level, and stopping it immediately does not. Both also keep the navigation from happening,
	// even at the engine level, where no listeners are left to skip.
	for (const [who, operation, cancelable, heard, navigates] of [
		["nobody", "preventDefault", true, everyone, true],
		["view", "preventDefault", true, everyone, false],
		["view", "preventDefault", false, everyone, true],
		["view", "stopPropagation", true, upTo("view2"), false],
		["view", "stopImmediatePropagation", true, upTo("view"), false],
		["internal", "stopPropagation", true, upTo("internal2"), false],
		["player", "stopImmediatePropagation", true, upTo("player"), false],
		["engine", "stopPropagation", true, everyone, false],
	] as const) {
		it(`${who} calls ${operation} on ${cancelable ? "a" : "an un"}cancelable event`, () => {
			const levels = createLevels((level, event) => {
				if (level === who) {
					event[operation]();
				}
			});
			levels.bus.emit(levels.createEvent(cancelable));
			expect(levels.heard).toEqual(heard);
			expect(levels.goTo).toHaveBeenCalledTimes(navigates ? 1 : 0);
		});
	}

	it("reaches the engine's own listeners even when the event was stopped before", () => {
		const { bus, createEvent, heard } = createLevels(() => {});
		const event = createEvent();
		event.stopPropagation();
		bus.emit(event);
		expect(heard).toEqual(["internal", "internal2"]);
	});

	it("goes on after a listener that fails, and calls nobody late in the caller's own step", async () => {
		const { bus, createEvent, heard } = createLevels((level) => {
			// The level's name is thrown, so the log shows which listeners failed and in what
			// order.
			throw level;
		});
		bus.emitAsync(createEvent());
		expect(heard).toEqual([]);
		// One microtask is enough for the delivery to have run.
		await Promise.resolve();
		expect(heard).toEqual(everyone);
		expect(logged).toEqual([...levelNames]);
	});
});

it("follows only links into documents of the view, and logs a navigation that fails unless it was cancelled", async () => {
	const { bus, createEvent, goTo } = createLevels(() => {});
	// A different object from shownDocument, and documents are compared by identity, so the view
	// does not own it.
	bus.emit(createEvent(true, {} as IReaderDocument));
	expect(goTo).not.toHaveBeenCalled();

	const failure = new EngineError("UNABLE_TO_PERFORM_NAVIGATION");
	// The first navigation fails as cancelled, the second for a real reason. Only the second
	// belongs in the log.
	goTo.mockRejectedValueOnce(new EngineError("ABORTED")).mockRejectedValueOnce(failure);
	bus.emit(createEvent());
	bus.emit(createEvent());
	// The rejections are handled in microtasks, which have all run before this timer fires.
	await new Promise((resolve) => setTimeout(resolve));
	expect(logged).toEqual([failure]);
});

it("a registry holds a listener once and leaves a running delivery alone", () => {
	const registry = new EngineEventListenerRegistry();
	const listener = () => {};
	registry.add("click", listener);
	registry.add("click", listener);
	// Taken before the removal and still holding the listener afterwards, so a loop over it is not
	// disturbed by listeners that remove themselves.
	const snapshot = registry.get("click");
	registry.remove("click", listener);
	expect([snapshot.length, registry.get("click").length, registry.get("keyup").length]).toEqual([1, 0, 0]);
});
