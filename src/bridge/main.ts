import "../core/installCore.ts";
import "./greetHost.ts";
import { ReadingSystemEngineChannel } from "./ReadingSystemEngineChannel.ts";
import { WarmUp } from "./warmup/WarmUp.ts";

const warmUp = new WarmUp();
// The host's configuration makes the other channels.
new ReadingSystemEngineChannel(warmUp);
warmUp.start();
