/*
 * Tests two workarounds for iOS on a shared element that is emptied after each test: click
 * listeners on blocks of content, and a guard that prevents touch moves with two fingers. The
 * guard must also tell its own preventing from that of the content.
 */
import { afterEach, expect, it } from "vitest";
import { addIosClickListeners } from "../../../src/engine/input/iosClickWorkaround.ts";
import { addIosZoomPreventer, isTouchTakenByContent } from "../../../src/engine/input/iosZoomPreventer.ts";

const body = document.createElement("div");
document.body.append(body);

afterEach(() => body.replaceChildren());

it("makes every block clickable on old systems, the first on others", () => {
	const cases: [version: number | null, clickable: number][] = [
		[12, 3],
		[13, 1],
		[null, 1],
	];
	for (const [version, clickable] of cases) {
		body.innerHTML = "<p>1</p><svg></svg><p>3</p>";
		const elements = Array.from(body.children);
		const added: Element[] = [];
		for (const element of elements) {
			// Shadows the method on the element itself, recording who would get a listener without
			// adding one.
			element.addEventListener = () => void added.push(element);
		}
		addIosClickListeners(body, version);
		expect(added, `version ${version}`).toEqual(elements.slice(0, clickable));
	}
});

it("keeps two fingers from zooming until it is taken away", () => {
	body.innerHTML = "<p><b>1</b></p>";
	const content = body.querySelector("b") as Element;
	const sendMove = (fingers: number) => {
		// Not every browser lets a script make touches.
		const move = new Event("touchmove", { cancelable: true, bubbles: true });
		Object.defineProperty(move, "touches", { value: { length: fingers } });
		content.dispatchEvent(move);
		return move as TouchEvent;
	};
	const isPrevented = (fingers: number) => sendMove(fingers).defaultPrevented;
	const remove = addIosZoomPreventer(body, -10);
	// One finger passes, two are prevented. The guard adds a child to the body, hence 2 children,
	// and removing it brings the count back to 1.
	expect([isPrevented(1), isPrevented(2), body.children.length]).toEqual([false, true, 2]);
	expect(isTouchTakenByContent(sendMove(2)), "a pinch is the reader view's").toBe(false);
	// Runs once, so the move sent after removal isn't prevented by the content.
	content.addEventListener("touchmove", (event) => event.preventDefault(), { once: true });
	expect(isTouchTakenByContent(sendMove(2)), "a pinch that the content needs itself").toBe(true);
	remove();
	expect([isPrevented(2), body.children.length]).toEqual([false, 1]);
});
