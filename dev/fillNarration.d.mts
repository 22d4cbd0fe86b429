/**
 * Lets TypeScript callers use the JavaScript function: paths in, path out.
 */
export function fillNarration(book: string, folder: string): string;
