import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { AnimationGroup } from "../animation/AnimationGroup.ts";
import type { LeafMove } from "../animation/LeafTurns.ts";
import { applyStyle, buildKeyframes, type KeyframeDescription } from "../animation/styleProperties.ts";
import { findSlot, type PageSlot } from "../paged/PageSlot.ts";
import { SlotMove } from "../paged/slotRing.ts";
import type { IFlipBookRendererOptions } from "./flipBookOptions.ts";

/** The shadows that a leaf casts on the pages it passes, and those that the book casts on the table. */
export class BookShadows {
	readonly #turnOpacity: string;
	/** Over the page where the leaf arrives, and over the one that it leaves free. */
	readonly #turnShadows: { upper: HTMLElement; lower: HTMLElement } | null = null;
	/** One for each half, since a half without a page casts none. */
	readonly #tableShadows: { left: HTMLElement; right: HTMLElement } | null = null;

	/** `createBox` makes an element as large as a page and as invisible as a new slot. */
	constructor(element: HTMLElement, options: IFlipBookRendererOptions, createBox: () => HTMLElement) {
		this.#turnOpacity = String(options.pageTurnShadowMaxOpacity);
		// Firefox draws them in front of the leaf.
		if (options.showPageTurnShadow && !BrowserDetector.isBrowser("Firefox")) {
			this.#turnShadows = {
				upper: createTurnShadow(createBox(), "11"),
				lower: createTurnShadow(createBox(), "6"),
			};
		}
		if (options.showRendererBackgroundShadow) {
			const boxShadow = `0px 5px 20px rgba(0, 0, 0, ${options.rendererBackgroundShadowOpacity})`;
			if (options.hideEmptySpreadSlots) {
				this.#tableShadows = {
					left: createTableShadow(createBox(), "0", boxShadow),
					right: createTableShadow(createBox(), "100%", boxShadow),
				};
			} else {
				element.style.boxShadow = boxShadow;
			}
		}
	}

	layoutAtRest(slots: readonly PageSlot[]): void {
		if (this.#turnShadows) {
			applyStyle(this.#turnShadows.upper, { opacity: "0", visibility: "visible" });
			applyStyle(this.#turnShadows.lower, { opacity: "0", visibility: "visible" });
		}
		if (this.#tableShadows) {
			applyStyle(this.#tableShadows.left, { opacity: findSlot(slots, 0)?.beyondEnd ? "0" : "1" });
			applyStyle(this.#tableShadows.right, { opacity: findSlot(slots, 1)?.beyondEnd ? "0" : "1" });
		}
	}

	addToTurn(
		turn: AnimationGroup,
		move: LeafMove,
		slots: readonly PageSlot[],
		timing: KeyframeAnimationOptions,
	): void {
		const add = (element: HTMLElement, frames: readonly KeyframeDescription[]) =>
			turn.add(element, buildKeyframes(element, frames), timing);
		const isRight = move === SlotMove.RIGHT;
		if (this.#turnShadows) {
			const full = this.#turnOpacity;
			const [from, to] = isRight ? ["100%", "0%"] : ["0%", "100%"];
			add(this.#turnShadows.lower, [
				{ transform: { x: from }, opacity: full },
				{ transform: { x: from }, opacity: "0", offset: 0.5 },
				{ transform: { x: from }, opacity: "0" },
			]);
			add(this.#turnShadows.upper, [
				{ transform: { x: to }, opacity: "0" },
				{ transform: { x: to }, opacity: "0", offset: 0.5 },
				{ transform: { x: to }, opacity: full },
			]);
		}
		if (this.#tableShadows) {
			const { left, right } = this.#tableShadows;
			const isEmpty = (distance: number) => findSlot(slots, distance)?.beyondEnd ?? true;
			const appears = [{ opacity: "0" }, { opacity: "0", offset: 0.8 }, { opacity: "0.999" }];
			const disappears = [{ opacity: "0.999" }, { opacity: "0", offset: 0.2 }, { opacity: "0" }];
			// The half that the leaf comes to may have had no page, and the one it leaves may keep none.
			if (isEmpty(isRight ? 0 : 1)) {
				add(isRight ? left : right, appears);
			}
			if (isEmpty(isRight ? 3 : -2)) {
				add(isRight ? right : left, disappears);
			}
		}
	}
}

function createTurnShadow(box: HTMLElement, zIndex: string): HTMLElement {
	box.classList.add("lumestra-paged-view-flip-book__container--flip-shadow");
	applyStyle(box, { zIndex });
	return box;
}

function createTableShadow(box: HTMLElement, x: string, boxShadow: string): HTMLElement {
	applyStyle(box, { boxShadow, opacity: "1", transform: { x, y: "0" }, visibility: "visible", zIndex: "1" });
	return box;
}
