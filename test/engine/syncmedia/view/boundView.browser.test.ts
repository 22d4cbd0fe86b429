/*
 * Walks one player through being given to a view, taken over by a second view and released again,
 * with fakes for its renderer and timeline. The steps build on one another: the page checks need
 * the first view opened and bound, and the ownership checks need the second view to have taken the
 * player over.
 */
import { expect, it } from "vitest";
import type { SyncMediaPlayer } from "../../../../src/engine/syncmedia/SyncMediaPlayer.ts";
import { FakePage } from "../../../support/FakePage.ts";
import { FakeSyncMediaRenderer } from "../../../support/FakeSyncMediaRenderer.ts";
import { FakeSyncMediaTimeline } from "../../../support/FakeSyncMediaTimeline.ts";
import { useViews } from "../../view/useViews.ts";

const { open } = useViews();

it("a view shares its pages and its events with the player it is given", async () => {
	const { engine, publication, view } = open({ documents: [4], renderer: { spreadMode: "TWO_PAGES" } });
	const renderer = new FakeSyncMediaRenderer();
	const timeline = new FakeSyncMediaTimeline(publication, { renderers: [renderer] });
	const player = engine.createSyncMediaPlayer(timeline);
	await view.goToStart();
	const events: string[] = [];
	view.addEngineEventListener("syncMediaPlay", () => events.push("view"));
	player.addEngineEventListener("syncMediaPlay", () => events.push("player"));

	view.setSyncMediaPlayer(player);
	// Renderers draw on the pages of documents, not on the slots around them.
	const getPages = () => Array.from(renderer.pages, (page) => page instanceof FakePage && String(page));
	expect(getPages()).toEqual(["0:0"]);
	await view.next();
	expect(getPages()).toEqual(["0:1"]);
	player.play();
	// One play must reach both listeners, the player's own first, although the view's was added
	// earlier.
	await expect.poll(() => events).toEqual(["player", "view"]);

	const other = engine.createReaderView();
	other.setSyncMediaPlayer(player);
	expect([view.getSyncMediaPlayer(), other.getSyncMediaPlayer(), getPages()]).toEqual([null, player, []]);
	// The first view has already lost the player, so clearing it here must leave the other view's
	// binding alone.
	view.setSyncMediaPlayer(null);
	expect(player.getReaderView()).toBe(other);
	engine.destroyReaderView(other);
	expect([player.getReaderView(), player.isDestroyed()]).toEqual([null, false]);
	expect(() => view.setSyncMediaPlayer({} as SyncMediaPlayer)).toThrow("INVALID_SYNC_MEDIA_PLAYER");
});
