export interface DevelopmentServer {
	origin: string;
	close(): Promise<void>;
}

export function serveDevelopmentHost(options: {
	/** Path of the book to read. */
	book: string;
	port?: number;
	minify?: boolean;
}): Promise<DevelopmentServer>;
