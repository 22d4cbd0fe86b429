/** Whether an item is too much for a storage of that size. Its value alone is added, but no key may be endless either. */
export function exceedsStorage(key: string, value: string, size: number, sizeLimit: number): boolean {
	return Math.max(key.length, size + value.length) > sizeLimit;
}
