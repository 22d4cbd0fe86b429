import { Logger } from "../../../core/logging/Logger.ts";
import { dataViewOf } from "../../../core/util/bytes.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";

const trueTypeVersion = 0x00010000;
/** "OTTO". */
const openTypeVersion = 0x4f54544f;
const headerSize = 12;
const recordSize = 16;
const maxTableCount = 256;

export interface FontTableRecord {
	offset: number;
	length: number;
}

/**
 * Looks whether every table of a font lies inside the file: a broken table directory can upset the text of the
 * whole page. What is wrong is logged.
 */
export class OpenTypeFontCheck {
	/** False for other kinds of fonts, such as compressed ones. Nothing is said about them. */
	readonly isRecognised: boolean = false;
	readonly isValid: boolean = false;
	readonly tableRecords: readonly FontTableRecord[] = [];

	constructor(bytes: Uint8Array, fileName: string) {
		const view = dataViewOf(bytes);
		const version = bytes.length < 4 ? 0 : view.getUint32(0);
		if (version !== trueTypeVersion && version !== openTypeVersion) {
			return;
		}
		this.isRecognised = true;
		const tableCount = bytes.length < headerSize ? Number.NaN : view.getUint16(4);
		if (tableCount > maxTableCount) {
			logInvalidFont(`Got too many OTF tables: ${tableCount}, file: ${fileName}`);
			return;
		}
		const records = readTableRecords(view, tableCount);
		if (!records) {
			logInvalidFont(`Invalid table record offset, file: ${fileName}`);
			return;
		}
		this.tableRecords = records;
		this.isValid = true;
	}
}

/** Null when a table, or the directory itself, runs past the end of the file. */
function readTableRecords(view: DataView, tableCount: number): FontTableRecord[] | null {
	if (!(headerSize + tableCount * recordSize <= view.byteLength)) {
		return null;
	}
	const records: FontTableRecord[] = [];
	for (let position = headerSize; records.length < tableCount; position += recordSize) {
		const record = { offset: view.getUint32(position + 8), length: view.getUint32(position + 12) };
		if (record.offset + record.length > view.byteLength) {
			return null;
		}
		records.push(record);
	}
	return records;
}

function logInvalidFont(message: string): void {
	Logger.logError(new EpubFormatAdapterError(EpubFormatAdapterErrorType.INVALID_OPENTYPE_FONT, message));
}
