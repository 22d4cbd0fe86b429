/*
 * Drives the built payment pages in a real browser, with each request answered by the test itself.
 * The pages are built once into a temporary folder, with settings and without, and one browser
 * page serves all tests. Each test loads a page, which resets its scripts, then works on the form.
 * The gateway's answers are sent by hand, so a test decides when and in which order they arrive.
 * What the page finally hands to the host is read from a list.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { buildPaymentPages } from "../../scripts/buildPayment.mjs";
import { findChromium } from "../../scripts/findChromium.mjs";

const origin = "https://store.example";
/**
 * Records each request and keeps only the callback of the latest one, as reply. What the page
 * sends to the host ends up in handed.
 */
const gatewayScript = `
	window.Veritrans = {
		requests: [],
		token(getCard, callback) {
			this.requests.push({ card: getCard(), url: this.url, key: this.client_key });
			this.reply = callback;
		},
	};
	window.Android = { handed: [], getToken: (text) => Android.handed.push(text) };`;
/**
 * The closing script tag in each key would end a script element early if the build wrote it into a
 * page as it is.
 */
const settings = Object.fromEntries(
	["SANDBOX", "PRODUCTION"].flatMap((surrounding) => [
		[`PAYMENT_${surrounding}_TOKEN_URL`, `https://gateway.example/${surrounding}/v2/token`],
		[`PAYMENT_${surrounding}_CLIENT_KEY`, `key </script> ${surrounding}`],
		[`PAYMENT_${surrounding}_SCRIPT_URL`, "https://gateway.example/gateway.js"],
	]),
);
const savedCard = {
	token: "card-1",
	expiration: "2031-03-01T00:00:00Z",
	first_name: "Ada <b>",
	last_name: "L",
	masked_credit_card: "4811-<img src=x>-1114",
};

const folder = mkdtempSync(join(tmpdir(), "payment-"));
let browser: Browser;
let page: Page;

beforeAll(async () => {
	await buildPaymentPages({ folder, settings });
	await buildPaymentPages({ folder: join(folder, "bare") });
	browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
	// Lima is five hours behind UTC, so the card's expiration is still in February there. The
	// label has to say 03/2031, which holds only if the month is read in UTC.
	page = await browser.newPage({ viewport: { width: 390, height: 700 }, timezoneId: "America/Lima" });
	// Nothing goes out to the network: the store's pages come from the folder, the gateway's
	// script from above, and any other address shows the bank's page.
	await page.route("**/*", (route) => {
		const { hostname, pathname } = new URL(route.request().url());
		return hostname === "store.example"
			? route.fulfill({ path: join(folder, pathname) })
			: route.fulfill(
					pathname === "/gateway.js"
						? { body: gatewayScript, contentType: "text/javascript" }
						: { body: "The bank's page", contentType: "text/html" },
				);
	});
}, 60_000);
afterAll(async () => {
	await browser?.close();
	rmSync(folder, { force: true, recursive: true });
});

const call = (script: string): Promise<unknown> => page.evaluate(script);
const reply = (answer: object) => call(`Veritrans.reply(${JSON.stringify(answer)})`);
const button = () => page.textContent("#proceed");

async function fill(fields: Record<string, string>): Promise<void> {
	for (const [id, value] of Object.entries(fields)) {
		await page.fill(`#${id}`, value);
	}
}

it("takes a new card through 3-D Secure and hands its token to the host", async () => {
	await page.goto(`${origin}/sandbox-en.html`);
	await call("setVeritransAmount(25000)");
	await fill({ "card-number": "4811111111111114", "card-expiry-month": "01", "card-expiry-year": "2031" });
	await fill({ "card-cvv": "123", txtfirstname: "  ", txtlastname: "Lovelace", txtnotelp: "0812" });
	await page.click("#proceed");
	expect(await page.textContent("#err")).toBe("Email must be filled");
	expect(await button()).toBe("SUBMIT");

	await fill({ txtemail: " ada@example.com " });
	await page.click("#proceed");
	expect(await button()).toBe("LOADING...");
	// One request only, so the click without an email sent nothing.
	expect(await call("Veritrans.requests")).toEqual([
		{
			card: {
				card_number: "4811111111111114",
				card_exp_month: "01",
				card_exp_year: "2031",
				card_cvv: "123",
				secure: true,
				bank: "mandiri",
				gross_amount: 25000,
			},
			key: "key </script> SANDBOX",
			url: "https://gateway.example/SANDBOX/v2/token",
		},
	]);

	// An answer with a redirect only opens the bank's page; the payment is done when a later
	// answer carries a token. The status may come as text or as a number.
	await reply({ status_code: "200", redirect_url: "https://bank.example/secure" });
	await page.frameLocator("#vpop iframe").getByText("The bank's page").waitFor();
	expect(await call("Android.handed")).toEqual([]);
	await reply({ status_code: 200, token_id: "paid" });
	expect(await page.locator("#vpop, #black_bg").count()).toBe(0);
	expect(await call("Android.handed")).toEqual([
		'{"token_id":"0","first_name":"","last_name":"Lovelace","email":"ada@example.com","no_telp":"0812","token":"paid"}',
	]);
	// Stays locked after the payment, so that the form can't be sent twice.
	expect(await button()).toBe("LOADING...");
});

it("lists saved cards as plain text and pays with one of them after a failure and a closed pop-up", async () => {
	await page.goto(`${origin}/production-id.html`);
	await call('setTokenList("")');
	expect(await page.isVisible("#card-number")).toBe(true);
	await call(`setTokenList(${JSON.stringify({ a: { ...savedCard, token: "card-0" }, b: savedCard })})`);
	expect(await page.locator("#seltoken option").allTextContents()).toEqual([
		"4811-<img src=x>-1114 [03/2031]",
		"4811-<img src=x>-1114 [03/2031]",
		"- Tambah Kartu Baru -",
	]);
	expect(await page.isVisible("#card-number")).toBe(false);
	expect(await page.inputValue("#txtfirstname")).toBe("Ada <b>");
	// The option with value 0 stands for a new card: it brings the number field back and clears
	// the name.
	await page.selectOption("#seltoken", "0");
	expect(await page.isVisible("#card-number")).toBe(true);
	expect(await page.inputValue("#txtfirstname")).toBe("");
	await page.selectOption("#seltoken", "card-1");
	await fill({ "card-cvv": "9", txtemail: "a", txtnotelp: "1" });

	await page.click("#proceed");
	// A saved card is sent as its token in place of the number. The amount is 0 because
	// setVeritransAmount wasn't called.
	expect(await call("Veritrans.requests[0].card")).toEqual({
		card_cvv: "9",
		token_id: "card-1",
		two_click: true,
		secure: true,
		bank: "cimb",
		gross_amount: 0,
	});
	await reply({ status_code: "411", status_message: "<b>CVV</b> is wrong" });
	expect(await page.textContent("#err")).toBe("<b>CVV</b> is wrong");
	expect(await button()).toBe("SUBMIT");

	await page.click("#proceed");
	await reply({ status_code: "200", redirect_url: "https://bank.example/secure" });
	await page.click("text=CLOSE");
	expect(await button()).toBe("SUBMIT");
	// An address that would run a script opens no pop-up and counts as a failure.
	await reply({ status_code: "200", redirect_url: "javascript:parent.stolen=1" });
	expect(await page.locator("#vpop").count()).toBe(0);
	expect(await page.textContent("#err")).toContain("tidak berhasil");
});

it("hands over one payment, also of two requests, and asks for a name that a saved card lacks", async () => {
	await page.goto(`${origin}/sandbox-en.html`);
	// Without an expiration the label leaves out the date, and of the two names only the missing
	// one is asked for.
	const card = { ...savedCard, expiration: null, first_name: "Single", last_name: null };
	await call(`setTokenList(${JSON.stringify({ card })})`);
	expect(await page.textContent("#seltoken option")).toBe("4811-<img src=x>-1114");
	expect(await page.isVisible("#txtfirstname")).toBe(false);
	await fill({ "card-cvv": "9", txtlastname: "-", txtemail: "a", txtnotelp: "1" });
	await page.click("#proceed");
	await reply({ status_code: "200", redirect_url: "https://bank.example/secure" });
	// The next request replaces reply, so the first callback is kept under its own name to answer
	// late.
	await call("Veritrans.firstReply = Veritrans.reply");
	await page.click("text=CLOSE");
	await page.click("#proceed");
	await reply({ status_code: "200", redirect_url: "https://bank.example/secure" });
	// A late failure of the request that was closed must not close the pop-up of the second.
	await call('Veritrans.firstReply({ status_code: "202", status_message: "Given up" })');
	expect(await page.locator("#vpop").count()).toBe(1);
	// The closed request can still succeed. The first token wins and the second is dropped, or the
	// host would get two payments.
	await call('Veritrans.firstReply({ status_code: "200", token_id: "first" })');
	await reply({ status_code: "200", token_id: "second" });
	expect(await call("Android.handed.map((text) => JSON.parse(text).token)")).toEqual(["first"]);
	expect(await page.isDisabled("#proceed")).toBe(true);
});

it("says which settings it was built without", async () => {
	await page.goto(`${origin}/bare/production-en.html`);
	expect(await page.textContent("#err")).toContain("PAYMENT_PRODUCTION_TOKEN_URL");
	expect(await page.isDisabled("#proceed")).toBe(true);
	// No placeholder is left in the page, even without settings.
	expect(readFileSync(join(folder, "bare/sandbox-id.html"), "utf8")).not.toContain("{{");
});
