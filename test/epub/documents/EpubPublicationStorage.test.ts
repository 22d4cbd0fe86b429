/*
 * Checks that the storage reports its changes, that its state can be handed to another storage,
 * and that a bad state is refused.
 */
import { expect, it } from "vitest";
import { EpubPublicationStorage } from "../../../src/epub/documents/EpubPublicationStorage.ts";

it("keeps items for the host, whatever their names", () => {
	const storage = new EpubPublicationStorage();
	const changes: unknown[] = [];
	storage.addChangeListener((change) => changes.push(change));
	storage.setItem("__proto__", "a");
	storage.setItem("b", "2");
	storage.removeItem("b");
	// Removing a key that is gone already reports nothing, so four calls make three changes.
	storage.removeItem("b");
	expect(changes).toEqual([
		{ key: "__proto__", value: "a" },
		{ key: "b", value: "2" },
		{ key: "b", value: null },
	]);
	const other = new EpubPublicationStorage();
	other.setItem("old", "gone");
	other.setStorageState(storage.getStorageState());
	expect([...other.getItems()]).toEqual([["__proto__", "a"]]);
	// An array, null and broken JSON are all refused, and the item stored before stays.
	for (const localStorage of ["[]", "null", "{"]) {
		expect(() => other.setStorageState({ localStorage })).toThrow("Invalid IPublicationStorageState");
	}
	expect(other.getItems().size).toBe(1);
});
