/*
 * Builds the payment page from the JSON in the settings element and hangs four functions on the
 * window, through which the host passes in the amount, cards and token.
 */
import { PaymentPage } from "./PaymentPage.ts";
import type { SavedCard } from "./savedCards.ts";
import texts from "./texts.json";

const settings = JSON.parse(document.getElementById("settings")?.textContent ?? "{}");
/**
 * Only the exact value "id" selects those texts; "id-ID" gets the English ones.
 */
const language = document.documentElement.lang === "id" ? "id" : "en";
const page = new PaymentPage(settings, texts[language]);

// The host calls these by their names.
Object.assign(window, {
	getTokenVeritrans: (token: unknown) => page.sendToHost(token),
	getVeritransAmount: () => page.getAmount(),
	setTokenList: (cards: Record<string, SavedCard> | "") => page.setSavedCards(cards),
	setVeritransAmount: (amount: unknown) => page.setAmount(amount),
});
