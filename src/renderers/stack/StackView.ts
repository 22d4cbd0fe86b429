/*
 * Shows a pile of pages by styling their slots and animating the one on top. A slot is placed by
 * its distance from the page that is read: -1 lies away to the left, 0 on top and 1 beneath.
 * LeafTurns handles playing, dragging and releasing, and calls back into #buildTurn for the
 * keyframes; JumpFade covers jumps. Turns leave the slots held in their last frame, so
 * layoutSlotsAtRest must follow with the new distances to make the result lasting.
 */
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import { AnimationGroup } from "../animation/AnimationGroup.ts";
import { type LeafMove, LeafTurns } from "../animation/LeafTurns.ts";
import { applyStyle, buildKeyframes, type KeyframeDescription } from "../animation/styleProperties.ts";
import { easings, getLeafDurations, type TurnDurations } from "../animation/turnTiming.ts";
import { JumpFade } from "../paged/JumpFade.ts";
import type { PagedView } from "../paged/PagedView.ts";
import { findSlot, type PageSlot, type SlotElements } from "../paged/PageSlot.ts";
import { SlotMove } from "../paged/slotRing.ts";
import type { IStackRendererOptions } from "./stackOptions.ts";

const className = "lumestra-paged-view-stack";
/**
 * The top right corner, so that rotationY swings a page about its right edge.
 */
const transformOrigin = "100% 0%";
/** Where the page that is read lies between its neighbours: the previous one above, the next one below. */
const zIndexes: Readonly<Record<number, string>> = { [-1]: "15", 0: "10", 1: "5" };
/** Part of a turn after which the page on top fades. */
const fadePoint = 0.7;

/** A pile of pages: turning takes the top one away to the left, or puts it back. */
export class StackView implements PagedView {
	readonly pagesInView = 1;
	readonly #element: HTMLElement;
	readonly #size: Dimensions;
	readonly #options: IStackRendererOptions;
	readonly #durations: TurnDurations;
	readonly #fade: JumpFade;
	readonly #turns: LeafTurns;
	/**
	 * Either both or neither: null when page turn shadows or depth are switched off, and in
	 * Firefox.
	 */
	readonly #shadows: { upper: HTMLElement; lower: HTMLElement } | null = null;

	constructor(element: HTMLElement, size: Dimensions, options: IStackRendererOptions) {
		this.#element = element;
		this.#size = size;
		this.#options = options;
		this.#durations = getLeafDurations(options);
		element.classList.add(className);
		this.#fade = new JumpFade(element, this.#durations.goToMs, options.disableAnimations);
		this.#turns = new LeafTurns({
			build: (move, slots, easing) => this.#buildTurn(move, slots, easing),
			disableAnimations: options.disableAnimations,
			draggedLeftEasing: easings.draggedLeaf,
			pagesInView: this.pagesInView,
			rubberBandElasticity: options.rubberBandElasticity,
			turnMs: this.#durations.turnMs,
			width: size.width,
		});
		if (options.showRendererBackgroundShadow) {
			const boxShadow = `0px 5px 20px rgba(0, 0, 0, ${options.rendererBackgroundShadowOpacity})`;
			applyStyle(element, { boxShadow });
		}
		// Firefox draws them in front of the page that turns.
		if (
			options.showPageTurnShadow &&
			!options.disable3dPerspective &&
			!BrowserDetector.isBrowser("Firefox")
		) {
			// The levels fit between those of the pages: 11 is above the page that is read (10)
			// but below the previous one (15), and 6 is above the next page (5) but below the one
			// that is read.
			this.#shadows = { upper: this.#createShadow("11"), lower: this.#createShadow("6") };
		}
	}

	createSlotContainer(): SlotElements {
		const container = this.#element.ownerDocument.createElement("div");
		const { width, height } = this.getPageContainerSize();
		container.className = `${className}__container`;
		container.style.width = `${width}px`;
		container.style.height = `${height}px`;
		this.#element.append(container);
		return { container, pageContainer: container };
	}

	layoutSlotsAtRest(slots: readonly PageSlot[]): void {
		// At rest only the page at distance 0 is visible. Its neighbours keep their place in the
		// pile but stay hidden until a turn needs them.
		for (const { container, distance } of slots) {
			applyStyle(container, {
				opacity: distance === -1 ? "0" : "1",
				transform: { x: getRestingX(distance), y: "0" },
				transformOrigin,
				visibility: distance === 0 ? "visible" : "hidden",
				zIndex: zIndexes[distance] ?? "1",
			});
		}
		if (this.#shadows) {
			const { upper, lower } = this.#shadows;
			applyStyle(upper, { opacity: "0" });
			// The lower shadow can rest at full strength because the page that is read covers it.
			// The upper one lies in front of that page and must be at 0, or it would darken the
			// text.
			applyStyle(lower, { opacity: String(this.#options.pageTurnShadowMaxOpacity) });
		}
		// Keyframes that fill override inline styles, so the styles set above show only once the
		// turns have ended.
		this.#turns.endTurns();
	}

	animate(move: SlotMove, slots: readonly PageSlot[]): Promise<void> {
		return this.#turns.play(move, slots);
	}

	drag(slots: readonly PageSlot[], drag: Drag): void {
		this.#turns.drag(slots, drag);
	}

	getReleaseMove(drag: Drag): SlotMove {
		return this.#turns.getReleaseMove(drag);
	}

	fadeOutForJump(): void {
		this.#fade.hide();
	}

	fadeInAfterJump(): Promise<void> {
		return this.#fade.fadeIn();
	}

	showAfterJump(): void {
		this.#fade.show();
	}

	getTargetDistance(): number {
		return 0;
	}

	getPageContainerSize(): Dimensions {
		// Rounded up so that a container is never smaller than its page: a width of 400.2 gives
		// 401. Turns still reckon with the exact size.
		return { width: Math.ceil(this.#size.width), height: Math.ceil(this.#size.height) };
	}

	destroy(): void {
		this.#turns.endTurns();
		this.#fade.destroy();
	}

	#createShadow(zIndex: string): HTMLElement {
		// A shadow is a slot container without a page. This reads #element and #size, so the
		// constructor must have set both before it creates the shadows.
		const { container } = this.createSlotContainer();
		container.classList.add(`${className}__shadow`, `${className}__shadow--x`);
		// Drops the inline size of a slot and leaves the measurements to the style sheet.
		container.style.width = "";
		container.style.height = "";
		applyStyle(container, { opacity: "0", visibility: "visible", zIndex });
		return container;
	}

	#buildTurn(move: LeafMove, slots: readonly PageSlot[], easing: string): AnimationGroup {
		const turn = new AnimationGroup();
		// Filling both ways holds the first frame before the turn and the last one after it, so
		// the page doesn't jump back before the slots are laid out again.
		const timing: KeyframeAnimationOptions = { duration: this.#durations.turnMs, easing, fill: "both" };
		const add = (element: HTMLElement, ...frames: KeyframeDescription[]) =>
			turn.add(element, buildKeyframes(element, frames), timing);
		const isNext = move === SlotMove.RIGHT;
		// Forward, the page that is read leaves; backward, the one at -1 returns and covers it.
		const moving = findSlot(slots, isNext ? 0 : -1);
		const revealed = findSlot(slots, 1);
		// The next page is hidden at rest and must show before the one on top uncovers it. Going
		// back needs no such step, as the page being covered is visible already.
		if (isNext && revealed && !revealed.beyondEnd) {
			revealed.container.style.visibility = "visible";
		}
		if (moving && !moving.beyondEnd) {
			moving.container.style.visibility = "visible";
			const [onTop, away] = [this.#getTurningState(0), this.#getTurningState(-1)];
			// Paper doesn't let the text beneath show through: the page fades only when it is nearly gone.
			add(
				moving.container,
				...(isNext
					? [onTop, { opacity: "1", offset: fadePoint }, away]
					: [away, { opacity: "1", offset: 1 - fadePoint }, onTop]),
			);
		}
		if (this.#shadows) {
			const { upper, lower } = this.#shadows;
			const full = String(this.#options.pageTurnShadowMaxOpacity);
			// Forward, the shadow on the next page fades as it is uncovered; backward, the shadow
			// on the page that is read deepens as the other comes over it.
			if (isNext) {
				add(lower, { opacity: full }, { opacity: "0" });
			} else {
				add(upper, { opacity: "0" }, { opacity: full });
			}
		}
		return turn;
	}

	#getTurningState(distance: -1 | 0): KeyframeDescription {
		const isAway = distance === -1;
		const x = isAway ? "-100%" : "0%";
		// Both ends of a turn name the same properties, so each has a value to start from and one
		// to reach. With depth, a page 600 px wide ends 100 px nearer to the eye and turned by 10
		// degrees.
		return {
			opacity: isAway ? "0" : "1",
			transform: this.#options.disable3dPerspective
				? { x }
				: { x, z: isAway ? `${this.#size.width / 6}px` : "0px", rotationY: isAway ? "10deg" : "0deg" },
			transformOrigin,
		};
	}
}

function getRestingX(distance: number): string {
	if (distance === -1) {
		return "-100%";
	}
	// The in operator looks the distance up as a key, so just -1, 0 and 1 have a place in the
	// pile. A slot at 2 is parked far off to the left.
	return distance in zIndexes ? "0%" : "-2000%";
}
