import { createCardOption, type SavedCard } from "./savedCards.ts";
import type texts from "./texts.json";

/** What a page is built with. */
export interface PaymentSettings {
	/** Sent with every card. */
	bank: string;
	clientKey: string;
	/** Names of the settings that the build was not given and no payment works without. */
	missing: readonly string[];
	/** The gateway's token endpoint. */
	tokenUrl: string;
}

export type PaymentTexts = (typeof texts)["en"];

interface GatewayReply {
	status_code: unknown;
	status_message?: unknown;
	/** Where the reader proves who he is. */
	redirect_url?: unknown;
	token_id?: unknown;
}

interface PaymentGateway {
	url: string;
	client_key: string;
	/** May call back several times: first with an address to show, later with the outcome. */
	token(getCard: () => Record<string, unknown>, callback: (reply: GatewayReply) => void): void;
}

declare global {
	interface Window {
		/** Made by the gateway's own script. */
		Veritrans?: PaymentGateway;
		/** Put there by the host app. */
		Android?: { getToken(billingJson: string): void };
	}
}

const newCard = "0";

/** Turns a card and its holder's data into a payment token, and hands it to the host. */
export class PaymentPage {
	readonly #settings: PaymentSettings;
	readonly #texts: PaymentTexts;
	readonly #cards = byId<HTMLSelectElement>("seltoken");
	readonly #submitButton = byId<HTMLButtonElement>("proceed");
	readonly #errorLine = byId("err");
	#amount: unknown = 0;
	#lastRequest = 0;
	/** A payment is handed over once, whatever the gateway answers later. */
	#isHandedOver = false;

	constructor(settings: PaymentSettings, texts: PaymentTexts) {
		this.#settings = settings;
		this.#texts = texts;
		byId("payment-form").addEventListener("submit", (event) => {
			event.preventDefault();
			this.#submit();
		});
		this.#cards.addEventListener("change", () => this.#takeSelectedCard());
		if (window.Veritrans) {
			window.Veritrans.url = settings.tokenUrl;
			window.Veritrans.client_key = settings.clientKey;
		}
		if (settings.missing.length > 0) {
			this.#showError(texts.notSetUp + settings.missing.join(", "));
			this.#submitButton.disabled = true;
		}
	}

	getAmount(): unknown {
		return this.#amount;
	}

	setAmount(amount: unknown): void {
		this.#amount = amount;
	}

	/** The last card comes first and is selected; cards of an earlier call stay. */
	setSavedCards(cards: Readonly<Record<string, SavedCard>> | "" | null): void {
		const saved = Object.values(cards || {});
		if (saved.length === 0) {
			this.#showNewCardFields(true);
			return;
		}
		for (const card of saved) {
			this.#cards.prepend(createCardOption(card));
		}
		this.#cards.selectedIndex = 0;
		this.#takeSelectedCard();
	}

	sendToHost(paymentToken: unknown): void {
		if (this.#isHandedOver) {
			return;
		}
		this.#isHandedOver = true;
		this.#setLoading(true);
		const billing = {
			token_id: this.#cards.value,
			first_name: readField("txtfirstname").trim(),
			last_name: readField("txtlastname").trim(),
			email: readField("txtemail").trim(),
			no_telp: readField("txtnotelp").trim(),
			token: paymentToken,
		};
		window.Android?.getToken(JSON.stringify(billing));
	}

	#takeSelectedCard(): void {
		const option = this.#cards.selectedOptions[0];
		const isNew = this.#cards.value === newCard;
		byId<HTMLInputElement>("txtfirstname").value = (isNew ? "" : option?.dataset.first) ?? "";
		byId<HTMLInputElement>("txtlastname").value = (isNew ? "" : option?.dataset.last) ?? "";
		this.#showNewCardFields(isNew);
	}

	/** A name that a saved card lacks is asked for too. */
	#showNewCardFields(shown: boolean): void {
		for (const element of document.querySelectorAll<HTMLElement>(".new-card")) {
			const name = element.querySelector<HTMLInputElement>("#txtfirstname, #txtlastname");
			element.hidden = !shown && name?.value !== "";
		}
	}

	#submit(): void {
		if (this.#isHandedOver) {
			return;
		}
		this.#setLoading(true);
		const gateway = window.Veritrans;
		const error = this.#findMissingField() ?? (gateway ? null : this.#texts.unreachable);
		if (error || !gateway) {
			this.#fail(error);
			return;
		}
		this.#errorLine.hidden = true;
		const request = ++this.#lastRequest;
		gateway.token(
			() => this.#getCard(),
			(reply) => this.#handleReply(reply, request),
		);
	}

	#findMissingField(): string | null {
		const fields = [
			["txtfirstname", this.#texts.firstNameMissing],
			["txtlastname", this.#texts.lastNameMissing],
			["txtemail", this.#texts.emailMissing],
			["txtnotelp", this.#texts.phoneMissing],
		] as const;
		return fields.find(([id]) => readField(id) === "")?.[1] ?? null;
	}

	#getCard(): Record<string, unknown> {
		const card =
			this.#cards.value === newCard
				? {
						card_number: readField("card-number"),
						card_exp_month: readField("card-expiry-month"),
						card_exp_year: readField("card-expiry-year"),
						card_cvv: readField("card-cvv"),
					}
				: { card_cvv: readField("card-cvv"), token_id: this.#cards.value, two_click: true };
		return { ...card, secure: true, bank: this.#settings.bank, gross_amount: this.#amount };
	}

	#handleReply(reply: GatewayReply, request: number): void {
		const { status_code, status_message, redirect_url, token_id } = reply;
		const isToken = String(status_code) === "200" && !redirect_url;
		// Of a request that the reader gave up and made anew only the token still counts.
		if (this.#isHandedOver || (request !== this.#lastRequest && !isToken)) {
			return;
		}
		removePopup();
		if (isToken) {
			this.sendToHost(token_id);
		} else if (String(status_code) !== "200") {
			this.#fail(status_message);
		} else if (/^https:\/\//i.test(String(redirect_url))) {
			this.#showPopup(String(redirect_url));
		} else {
			// A script address would run beside the card fields.
			this.#fail(null);
		}
	}

	#showPopup(url: string): void {
		const backdrop = document.createElement("div");
		backdrop.id = "black_bg";
		const panel = document.createElement("div");
		panel.id = "vpop";
		panel.className = "payment_popup";
		const frame = document.createElement("iframe");
		frame.setAttribute("scrolling", "no");
		frame.title = "3-D Secure";
		frame.src = url;
		const closeButton = document.createElement("button");
		closeButton.type = "button";
		closeButton.textContent = "CLOSE";
		// The gateway may still answer later.
		closeButton.addEventListener("click", () => {
			removePopup();
			this.#setLoading(false);
		});
		panel.append(closeButton, frame);
		document.body.append(backdrop, panel);
	}

	#fail(message: unknown): void {
		this.#showError(typeof message === "string" && message ? message : this.#texts.failed);
		this.#setLoading(false);
	}

	#showError(message: string): void {
		this.#errorLine.textContent = message;
		this.#errorLine.hidden = false;
	}

	#setLoading(loading: boolean): void {
		this.#submitButton.disabled = loading;
		this.#submitButton.classList.toggle("loading", loading);
		this.#submitButton.textContent = loading ? "LOADING..." : "SUBMIT";
	}
}

function removePopup(): void {
	document.getElementById("black_bg")?.remove();
	document.getElementById("vpop")?.remove();
}

function byId<Type extends HTMLElement>(id: string): Type {
	return document.getElementById(id) as Type;
}

function readField(id: string): string {
	return byId<HTMLInputElement>(id).value;
}
