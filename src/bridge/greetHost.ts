import { ConsoleChannel } from "./ConsoleChannel.ts";

// The first channel makes the bridge, which tells the host that the page is ready. The host answers while the many
// modules behind this one run; what it sends meanwhile waits for its channel.
new ConsoleChannel();
