// The global class is meant here, not ours: in the page it is our URL class, which took these functions over
// from the platform's, and in workers and frames it is the platform's own.

export function canCreateObjectUrls(): boolean {
	return typeof Blob === "function" && typeof globalThis.URL?.createObjectURL === "function";
}

export function createObjectUrl(blob: Blob | MediaSource): string {
	return globalThis.URL.createObjectURL(blob);
}

export function revokeObjectUrl(url: string): void {
	globalThis.URL.revokeObjectURL(url);
}
