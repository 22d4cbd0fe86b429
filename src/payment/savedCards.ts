/** A card that the reader paid with before, as the host knows it. */
export interface SavedCard {
	/** The gateway's name for the card. */
	token: string;
	expiration?: string | null;
	first_name?: string | null;
	last_name?: string | null;
	masked_credit_card: string;
}

/** Names and numbers come from outside the page: they enter it as text and attributes, never as markup. */
export function createCardOption(card: SavedCard): HTMLOptionElement {
	const expiry = formatExpiry(card.expiration);
	const option = new Option(`${card.masked_credit_card}${expiry ? ` [${expiry}]` : ""}`, card.token);
	option.dataset.first = card.first_name?.trim() ?? "";
	option.dataset.last = card.last_name?.trim() ?? "";
	return option;
}

/** Month and year. Date parsers differ between web views and may shift the month across time zones. */
function formatExpiry(expiration: string | null | undefined): string {
	if (!expiration) {
		return "";
	}
	const written = /^\s*(\d{4})-(0?[1-9]|1[0-2])(?!\d)/.exec(expiration);
	if (written) {
		return `${written[2]?.padStart(2, "0")}/${written[1]}`;
	}
	const date = new Date(expiration);
	return Number.isNaN(date.getTime())
		? ""
		: `${String(date.getMonth() + 1).padStart(2, "0")}/${date.getFullYear()}`;
}
