/** Names of elements that show a picture or play something. */
export const mediaElements: ReadonlySet<string> = new Set(["img", "image", "video", "audio"]);
