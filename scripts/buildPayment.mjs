// Writes the card payment pages: two surroundings of the gateway in two languages, from one template and script.
import { cpSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { browserFloor } from "./scriptText.mjs";

const source = join(import.meta.dirname, "../src/payment");
/**
 * The keys decide which surroundings get pages and which settings are read for them; the values
 * reach the page's script as `bank`.
 */
const banks = { sandbox: "mandiri", production: "cimb" };

/** `settings` holds the values by the names that the README lists; process.env will do. */
export async function buildPaymentPages({ folder, settings = {}, minify = true }) {
	mkdirSync(folder, { recursive: true });
	await build({
		entryPoints: [join(source, "main.ts")],
		outfile: join(folder, "payment.js"),
		bundle: true,
		format: "iife",
		target: browserFloor,
		minify,
		logLevel: "warning",
	});
	cpSync(join(source, "page.css"), join(folder, "payment.css"));
	const template = readFileSync(join(source, "page.html"), "utf8");
	const texts = JSON.parse(readFileSync(join(source, "texts.json"), "utf8"));
	for (const surrounding of Object.keys(banks)) {
		for (const language of Object.keys(texts)) {
			// Page values come last, so they win over a text of the same name.
			const values = { ...texts[language], ...getPageValues(surrounding, settings) };
			// A function gives the replacement, so that a `$&` within a value is put in as it
			// stands. Each name in the template needs a value here, or the page shows "undefined".
			const page = template.replace(/\{\{(\w+)\}\}/g, (_, name) => values[name]);
			writeFileSync(
				join(folder, `${surrounding}-${language}.html`),
				page.replace('lang="en"', `lang="${language}"`),
			);
		}
	}
}

function getPageValues(surrounding, settings) {
	const prefix = `PAYMENT_${surrounding.toUpperCase()}`;
	// For "sandbox" the first name is PAYMENT_SANDBOX_TOKEN_URL.
	const names = ["TOKEN_URL", "CLIENT_KEY", "SCRIPT_URL"].map((name) => `${prefix}_${name}`);
	const [tokenUrl, clientKey, scriptUrl] = names.map((name) => settings[name] ?? "");
	// An empty setting counts as missing, like an unset one. The build goes on all the same, and
	// the page gets the names that lack a value.
	const missing = names.filter((name) => !settings[name]);
	// Nothing in the settings can end the element that holds them.
	const json = JSON.stringify({ bank: banks[surrounding], clientKey, missing, tokenUrl }).replaceAll(
		"<",
		"\\u003c",
	);
	// These keys are the names that the template can use besides those of the texts. Without a
	// script URL, `gatewayScript` is an empty string and the page gets no such element.
	return {
		cardIcon: createImage(settings.PAYMENT_CARD_ICON_URL),
		gatewayScript: scriptUrl && `<script src="${escapeAttribute(scriptUrl)}"></script>`,
		logo: createImage(settings.PAYMENT_LOGO_URL),
		settings: `<script type="application/json" id="settings">${json}</script>`,
	};
}

function createImage(url) {
	return url ? `<img src="${escapeAttribute(url)}" alt="" />` : "<span></span>";
}

/**
 * The ampersands have to go first: otherwise a quote, once turned into &quot;, would become
 * &amp;quot;. This suffices only between double quotes, where both callers put the result.
 */
function escapeAttribute(text) {
	return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;");
}
