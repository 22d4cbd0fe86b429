/*
 * Mixes each 64-byte block into five 32-bit state words in SHA-1's 80 rounds, while the base class
 * cuts and pads the message and calls `compress` in message order.
 */
import { readBlock, ShaDigest } from "./ShaDigest.ts";

/** SHA-1 of a message that arrives in pieces. */
export class Sha1 extends ShaDigest {
	/**
	 * Shared by all blocks: `compress` overwrites all 80 words before its rounds read them.
	 */
	readonly #schedule = new Int32Array(80);

	constructor() {
		super([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0]);
	}

	protected override compress(bytes: Uint8Array, position: number): void {
		const w = this.#schedule;
		readBlock(w, bytes, position);
		for (let i = 16; i < 80; i++) {
			const x = (w[i - 3] as number) ^ (w[i - 8] as number) ^ (w[i - 14] as number) ^ (w[i - 16] as number);
			// Rotates left by one bit: 0x80000001 becomes 3.
			w[i] = (x << 1) | (x >>> 31);
		}
		const state = this.state;
		let a = (state[0] as number) | 0;
		let b = (state[1] as number) | 0;
		let c = (state[2] as number) | 0;
		let d = (state[3] as number) | 0;
		let e = (state[4] as number) | 0;
		for (let i = 0; i < 80; i++) {
			let mixed: number;
			if (i < 20) {
				mixed = ((b & c) | (~b & d)) + 0x5a827999;
			} else if (i < 40) {
				mixed = (b ^ c ^ d) + 0x6ed9eba1;
			} else if (i < 60) {
				mixed = ((b & c) | (b & d) | (c & d)) + 0x8f1bbcdc;
			} else {
				mixed = (b ^ c ^ d) + 0xca62c1d6;
			}
			// The sum stays far below 2 ** 53, so it is exact until `| 0` cuts it to 32 bits.
			const next = (((a << 5) | (a >>> 27)) + mixed + e + (w[i] as number)) | 0;
			e = d;
			d = c;
			c = (b << 30) | (b >>> 2);
			b = a;
			a = next;
		}
		// Storing into the Uint32Array wraps each sum modulo 2 ** 32.
		state[0] = (state[0] as number) + a;
		state[1] = (state[1] as number) + b;
		state[2] = (state[2] as number) + c;
		state[3] = (state[3] as number) + d;
		state[4] = (state[4] as number) + e;
	}
}
