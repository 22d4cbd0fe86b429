/** The web view's own class, taken before ours replaces it. */
export const PlatformUrl = globalThis.URL;
