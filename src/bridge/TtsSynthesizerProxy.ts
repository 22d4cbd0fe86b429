import type {
	ITtsSynthesizer,
	ITtsSynthesizerContext,
	TtsUtterance,
} from "../engine/syncmedia/tts/ITtsSynthesizer.ts";
import type { TtsSynthesizerChannel } from "./TtsSynthesizerChannel.ts";

/** Lets the host speak. */
export class TtsSynthesizerProxy implements ITtsSynthesizer {
	readonly #ttsSynthesizerId: number;
	readonly #channel: Pick<TtsSynthesizerChannel, "sendTtsSynthesizerNotification">;
	#context: ITtsSynthesizerContext | null = null;

	constructor(
		ttsSynthesizerId: number,
		channel: Pick<TtsSynthesizerChannel, "sendTtsSynthesizerNotification">,
	) {
		this.#ttsSynthesizerId = ttsSynthesizerId;
		this.#channel = channel;
	}

	/** The player before falls silent: from now on its own pause would come to nothing. */
	init(context: ITtsSynthesizerContext): void {
		if (this.#context) {
			this.clearAndPause();
		}
		this.#context = context;
	}

	/** Null while nobody listens to the host's reports. */
	getContext(): ITtsSynthesizerContext | null {
		return this.#context;
	}

	/** For embedders. */
	getTtsSynthesizerId(): number {
		return this.#ttsSynthesizerId;
	}

	addUtterance(utteranceData: TtsUtterance): void {
		this.#send("ITtsAddUtteranceNotification", { utteranceData });
	}

	clearAndPause(context = this.#context): void {
		if (context === this.#context) {
			this.#send("ITtsClearAndPauseNotification");
		}
	}

	pause(context = this.#context): void {
		if (context === this.#context) {
			this.#send("ITtsPauseNotification");
		}
	}

	play(): void {
		this.#send("ITtsPlayNotification");
	}

	setMuted(muted: boolean): void {
		this.#send("ITtsSetMutedNotification", { muted });
	}

	setPlaybackRate(playbackRate: number): void {
		this.#send("ITtsSetPlaybackRateNotification", { playbackRate });
	}

	setVolume(volume: number): void {
		this.#send("ITtsSetVolumeNotification", { volume });
	}

	/** Called when a player ends. The host's synthesizer stays for the next one, which may listen already. */
	destroy(context = this.#context): void {
		if (context === this.#context) {
			this.#context = null;
		}
	}

	/** Ends the host's synthesizer too. */
	doDestroy(): void {
		this.#send("ITtsDestroyNotification");
		this.#context = null;
	}

	#send(type: string, fields?: object): void {
		this.#channel.sendTtsSynthesizerNotification({
			type,
			...fields,
			ttsSynthesizerId: this.#ttsSynthesizerId,
		});
	}
}
