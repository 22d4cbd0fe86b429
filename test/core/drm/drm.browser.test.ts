/*
 * Tests how encrypted resources are listed and decrypted. XmlEncryptionInfo reads an encryption
 * document into entries with resolved URLs, and DrmManager uses these to decide whether a response
 * is wrapped for decryption or handed on untouched. A method that reverses bytes stands in for a
 * cipher, so "tfel" has to come out as "left". Info and methods are set on the manager before it
 * is asked for a response.
 */
import { describe, expect, it, vi } from "vitest";
import { DrmManager, type IEncryptionMethod } from "../../../src/core/drm/DrmManager.ts";
import { XmlEncryptionInfo } from "../../../src/core/drm/XmlEncryptionInfo.ts";
import type { IResourceMetadata } from "../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { URL } from "../../../src/core/url/URL.ts";
import { DomParser } from "../../../src/core/xml/DomParser.ts";

/**
 * The form that "OPS/%61 font.otf" takes once resolved: %61 becomes "a" and the space becomes %20.
 * Lookups use this form.
 */
const font = "zip:/OPS/a%20font.otf";

/**
 * Four entries, of which the first two are expected in the list. The first hides its compression
 * data behind an empty property, so the search can't stop at the first one. The last puts a
 * CipherValue before its reference and is left out.
 */
const encryption = `<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container"
	xmlns:enc="http://www.w3.org/2001/04/xmlenc#" xmlns:ds="http://www.w3.org/2000/09/xmldsig#"
	xmlns:c="http://www.idpf.org/2016/encryption#compression">
	<enc:EncryptedData>
		<enc:EncryptionMethod Algorithm="urn:reverse"/>
		<ds:KeyInfo><ds:RetrievalMethod URI="license#key" Type="t"/></ds:KeyInfo>
		<enc:CipherData><enc:CipherReference URI="OPS/%61 font.otf"/></enc:CipherData>
		<enc:EncryptionProperties>
			<enc:EncryptionProperty/>
			<enc:EncryptionProperty><c:Compression Method="8" OriginalLength="1024 bytes"/></enc:EncryptionProperty>
		</enc:EncryptionProperties>
	</enc:EncryptedData>
	<enc:EncryptedData>
		<enc:EncryptionMethod Algorithm="urn:other"/>
		<ds:KeyInfo/>
		<enc:CipherData><enc:CipherReference URI="a.jpg"/></enc:CipherData>
		<enc:EncryptionProperties><enc:EncryptionProperty/></enc:EncryptionProperties>
	</enc:EncryptedData>
	<enc:EncryptedData>
		<enc:EncryptionMethod Algorithm=""/>
		<enc:CipherData><enc:CipherReference URI="b.jpg"/></enc:CipherData>
	</enc:EncryptedData>
	<enc:EncryptedData>
		<enc:EncryptionMethod Algorithm="urn:other"/>
		<enc:CipherData><enc:CipherValue/><enc:CipherReference URI="c.jpg"/></enc:CipherData>
	</enc:EncryptedData>
</encryption>`;

const readInfo = (text = encryption) =>
	new XmlEncryptionInfo(new DomParser().parseXmlString(text, "encryption.xml"), new URL("zip:/"));

const createResponse = (url: string, metadata: Partial<IResourceMetadata> = {}) =>
	new Uint8ArrayResourceResponse({ url, ...metadata }, [new TextEncoder().encode("tfel")]);

const reverse: IEncryptionMethod = {
	getName: () => "urn:reverse",
	// Copies before reversing, because reverse works in place and would change the encrypted bytes
	// of the response.
	decrypt: async (bytes) => Uint8Array.from(bytes).reverse(),
};

describe("XmlEncryptionInfo", () => {
	it("lists what names an algorithm and a resource", () => {
		const info = readInfo();
		// "1024 bytes" is read as the number 1024. An empty KeyInfo or property gives null, not an
		// empty object.
		expect(info.getEncryptedDataEntries()).toEqual([
			{
				algorithmName: "urn:reverse",
				cipherRefUrl: font,
				cipherRefUrlRaw: "OPS/%61 font.otf",
				encryptionProperties: { compressionMethod: 8, originalLength: 1024 },
				keyInfo: { retrievalMethods: [{ uri: "license#key", type: "t" }] },
				nodeTree: expect.objectContaining({ nodeName: "EncryptedData" }),
			},
			expect.objectContaining({ cipherRefUrl: "zip:/a.jpg", encryptionProperties: null, keyInfo: null }),
		]);
		expect(info.getEncryptedDataEntryByUri(font)?.algorithmName).toBe("urn:reverse");
		expect(info.getEncryptedDataEntryByUri("zip:/b.jpg")).toBeNull();
	});

	it("fails on a reference that doesn't resolve", () => {
		// The URL has a port but no host. One such reference makes the whole document fail instead
		// of dropping its entry.
		expect(() => readInfo(encryption.replace("a.jpg", "http://:1/"))).toThrow(TypeError);
	});
});

describe("DrmManager", () => {
	it("hands everything on as it is without encryption info", () => {
		const manager = new DrmManager();
		const response = createResponse(font);
		// Without info nothing counts as encrypted, and the very same objects come back, not
		// copies.
		expect(manager.isEncrypted(font)).toBe(false);
		expect(manager.getDecryptedResourceResponse(response)).toBe(response);
		expect(manager.getDecryptedResourceMetadata(response.getMetadata())).toBe(response.getMetadata());
	});

	it("decrypts with the method that is registered at the time", async () => {
		const manager = new DrmManager();
		manager.setXmlEncryptionInfo(readInfo());
		manager.addEncryptionMethod({ ...reverse, decrypt: () => Promise.reject(new Error("replaced")) });
		// Has the same name as the method before it and replaces it, otherwise reading would fail
		// with "replaced".
		manager.addEncryptionMethod(reverse);
		const response = manager.getDecryptedResourceResponse(createResponse(font, { acceptsRanges: true }));
		// The response took its method when it was created, so removing the method now must not
		// affect it.
		manager.removeEncryptionMethod("urn:reverse");
		expect(manager.isEncrypted(new URL(font))).toBe(true);
		// The encrypted response accepts ranges, but the decrypted one has to deny it.
		expect(response.getMetadata().acceptsRanges).toBe(false);
		expect(await response.asText()).toBe("left");
		const stream = response.getReadableStream();
		// Asking again returns the same stream, and having read the text before doesn't use it up.
		expect(response.getReadableStream()).toBe(stream);
		expect(await new Response(stream).text()).toBe("left");
	});

	it("fails without a method, unless a fallback takes the response", async () => {
		const manager = new DrmManager();
		manager.setXmlEncryptionInfo(readInfo());
		const response = createResponse(font, { acceptsRanges: true });
		// A missing method doesn't throw here. The error appears when the body is read, and the
		// metadata stay those of the encrypted response.
		const failing = manager.getDecryptedResourceResponse(response);
		expect(failing.getMetadata().acceptsRanges).toBe(true);
		await expect(failing.asText()).rejects.toThrow(
			"[lumestra.core.drm] ENCRYPTION_ALGORITHM_NOT_SUPPORTED :: Algorithm: urn:reverse",
		);
		// The callback is asked when no method fits, and what it returns is handed out as it is.
		const lenient = new DrmManager((encrypted) => encrypted);
		lenient.setXmlEncryptionInfo(readInfo());
		expect(lenient.getDecryptedResourceResponse(response)).toBe(response);
	});

	it("stops the stream of an aborted response, and passes cancelling on", async () => {
		const manager = new DrmManager();
		manager.setXmlEncryptionInfo(readInfo());
		manager.addEncryptionMethod(reverse);
		const aborted = manager.getDecryptedResourceResponse(createResponse(font));
		const reader = aborted.getReadableStream().getReader();
		// Comes before the first read, so the waiting reader must get the error rather than data
		// or a quiet end.
		aborted.abort();
		await expect(reader.read()).rejects.toMatchObject({
			errorType: "ABORTED",
			namespace: "lumestra.core.drm",
		});

		const encrypted = createResponse(font);
		const abort = vi.spyOn(encrypted, "abort");
		// Cancelling the decrypted stream has to reach the encrypted response underneath, or its
		// loading would go on.
		await manager.getDecryptedResourceResponse(encrypted).getReadableStream().cancel();
		expect(abort).toHaveBeenCalledOnce();
	});
});
