/*
 * Chooses how a scope is measured: an atomic element by itself, anything else through a block.
 * Installing looks up whether the browser knows the CSS property `zoom` and passes that on to each
 * block measurer, so it has to come before the first measurer is made.
 */
import { LeafScopeMeasurer } from "../measure/LeafScopeMeasurer.ts";
import { ParentScopeMeasurer } from "../measure/ParentScopeMeasurer.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type {
	IContainerMeasurerFactory,
	IReflowContainerMeasurer,
	IReflowPlugin,
} from "../reflowPluginTypes.ts";
import { AtomicElementScope } from "../scopes/leafScopes.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";

/** Measures every scope that no other plugin claims. Installed on first need. */
export class DefaultContainerMeasurerPlugin implements IReflowPlugin, IContainerMeasurerFactory {
	readonly name = "DefaultContainerMeasurerPlugin";
	#isZoomSupported = false;

	install(config: ReflowEngineConfig): void {
		this.#isZoomSupported = "zoom" in document.documentElement.style;
		config.containerMeasurerFactories.push(this);
	}

	isContainerMeasurerFactoryFor(): boolean {
		return true;
	}

	createContainerMeasurer(scope: ReflowScope): IReflowContainerMeasurer {
		if (scope instanceof AtomicElementScope) {
			return new LeafScopeMeasurer(scope);
		}
		// A scope that is no parent itself is measured through the one around it, or through the
		// root if it has none.
		const block = scope instanceof ParentScope ? scope : (scope.parent ?? scope.root);
		return new ParentScopeMeasurer(block, this.#isZoomSupported);
	}
}
