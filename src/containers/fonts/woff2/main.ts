import { createObjectUrl } from "../../../core/platform/objectUrls.ts";
import workerScript from "./worker.ts?script";

// A script of its own, since few books have such fonts, and unpacking them takes a large dictionary.
const workerUrl = createObjectUrl(new Blob([workerScript], { type: "text/javascript" }));
window.lumestraStartWoff2Worker = () => new Worker(workerUrl);
