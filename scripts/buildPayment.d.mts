/**
 * Declares the payment page build for TypeScript callers: it writes into `folder`, takes its
 * values from `settings`, and resolves without a result once the files are there.
 */
export function buildPaymentPages(options: {
	folder: string;
	settings?: Record<string, string | undefined>;
	minify?: boolean;
}): Promise<void>;
