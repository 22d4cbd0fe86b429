export function buildSampleBook(target: string): string;
export function createEpub(files: { name: string; bytes: Uint8Array; stored?: boolean }[]): Buffer;
