import { Logger } from "../../core/logging/Logger.ts";

/** Several animations that are played, turned back and moved along as one. */
export class AnimationGroup {
	#animations: Animation[] = [];
	#play: Promise<boolean> | null = null;
	#endPlay: (completed: boolean) => void = () => {};

	/** The animation waits at its beginning. */
	add(element: Element, keyframes: Keyframe[], timing: number | KeyframeAnimationOptions): void {
		try {
			const options: KeyframeAnimationOptions =
				typeof timing === "number" ? { duration: timing, fill: "forwards" } : timing;
			const animation = element.animate(keyframes, options);
			animation.pause();
			this.#animations.push(animation);
		} catch (error) {
			Logger.logError(error);
		}
	}

	/** Never rejects. Answers false when the play was cut short. */
	play(): Promise<boolean> {
		this.#play ??= this.#startPlay();
		return this.#play;
	}

	pause(): void {
		this.#forEach((animation) => animation.pause());
	}

	/** Goes back to the beginning from where the group stands. */
	playBack(): Promise<boolean> {
		// An animation that is reversed at its beginning jumps to its end and plays the whole way back.
		if (this.#animations.every((animation) => !animation.currentTime)) {
			this.destroy();
		}
		this.#forEach((animation) => animation.reverse());
		return this.play();
	}

	seek(timeMs: number): void {
		this.#forEach((animation) => {
			animation.currentTime = timeMs;
		});
	}

	destroy(): void {
		this.#forEach((animation) => animation.cancel());
		this.#animations = [];
		this.#endPlay(false);
	}

	#startPlay(): Promise<boolean> {
		const running = new Set(this.#animations.filter((animation) => animation.playState !== "finished"));
		if (running.size === 0) {
			return Promise.resolve(true).finally(() => {
				this.#play = null;
			});
		}
		return new Promise((resolve) => {
			let completed = true;
			const leave = (animation: Animation) => {
				if (running.delete(animation) && running.size === 0) {
					this.#endPlay(completed);
				}
			};
			const onFinish = (event: Event) => leave(event.target as Animation);
			const onCancel = (event: Event) => {
				completed = false;
				leave(event.target as Animation);
			};
			// The browser tells no ends to a page that nobody sees.
			const onVisibilityChange = () => {
				if (document.hidden) {
					this.#endPlay(true);
				}
			};
			const played = [...running];
			this.#endPlay = (result) => {
				this.#endPlay = () => {};
				this.#play = null;
				document.removeEventListener("visibilitychange", onVisibilityChange);
				for (const animation of played) {
					animation.removeEventListener("finish", onFinish);
					animation.removeEventListener("cancel", onCancel);
				}
				resolve(result);
			};
			document.addEventListener("visibilitychange", onVisibilityChange);
			for (const animation of played) {
				animation.addEventListener("finish", onFinish);
				animation.addEventListener("cancel", onCancel);
				try {
					animation.play();
				} catch (error) {
					Logger.logError(error);
					setTimeout(() => leave(animation), 0);
				}
			}
			if (document.hidden) {
				setTimeout(onVisibilityChange, 0);
			}
		});
	}

	#forEach(call: (animation: Animation) => void): void {
		for (const animation of this.#animations) {
			try {
				call(animation);
			} catch (error) {
				Logger.logError(error);
			}
		}
	}
}
