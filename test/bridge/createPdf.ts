/** A PDF of one line of text for each page, 300 by 400 points. */
export function createPdf(texts: readonly string[]): Buffer {
	// Objects 1 to 3 are the catalog, the page list and the font. Page n, counted from 0, is
	// object 4 + 2n and its content 5 + 2n, so the second page is 6 and its content 7.
	const pages = texts.map((_, index) => `${4 + index * 2} 0 R`);
	const objects = [
		"<< /Type /Catalog /Pages 2 0 R >>",
		`<< /Type /Pages /Kids [${pages.join(" ")}] /Count ${texts.length} >>`,
		"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
		...texts.flatMap((text, index) => {
			const content = `BT /F1 18 Tf 40 300 Td (${text}) Tj ET`;
			return [
				`<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 400] /Contents ${5 + index * 2} 0 R
					/Resources << /Font << /F1 3 0 R >> >> >>`,
				`<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
			];
		}),
	];
	let file = "%PDF-1.4\n";
	const offsets = objects.map((object, index) => {
		// The table needs byte offsets; counting characters gives them because the file is written
		// as latin1, one byte for each.
		const offset = file.length;
		file += `${index + 1} 0 obj\n${object}\nendobj\n`;
		// An entry must be exactly 20 bytes long, hence the padding to ten digits and the space
		// before the line break.
		return `${String(offset).padStart(10, "0")} 00000 n \n`;
	});
	// One more than the objects, for the free entry 0 that heads the table.
	const count = objects.length + 1;
	const table = `xref\n0 ${count}\n0000000000 65535 f \n${offsets.join("")}`;
	// The table is not part of `file`, so `file.length` is the offset at which the table starts.
	return Buffer.from(
		`${file}${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
		"latin1",
	);
}
