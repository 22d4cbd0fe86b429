import "../core/installCore.ts";
import { ConsoleChannel } from "./ConsoleChannel.ts";
import { ReadingSystemEngineChannel } from "./ReadingSystemEngineChannel.ts";

// The first channel makes the bridge, which tells the host that the page is ready.
new ConsoleChannel();
// The host's configuration makes the other channels.
new ReadingSystemEngineChannel();
