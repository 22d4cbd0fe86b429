import { ConsoleLogger, Logger } from "./logging/Logger.ts";
import { installUrlClasses } from "./url/installUrlClasses.ts";

// The one module of core that acts on import: the page's entry script imports it before all others, so that
// no other module sees the platform's URL class.

Logger.setLogger(new ConsoleLogger());
installUrlClasses();
