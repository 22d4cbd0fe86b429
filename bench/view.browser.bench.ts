/*
 * Counts avoidable work of a view in the browser instead of timing it: runtimes made after a burst
 * of option changes, and locators serialized while the transform changes. Both benchmarks open a
 * view of their own, go to its start and compare counts.
 */
import { Locator } from "../src/core/locators/Locator.ts";
import { openView } from "../test/engine/view/openView.ts";
import { type Benchmark, results } from "./measure.ts";

const nextTask = () => new Promise((resolve) => setTimeout(resolve));

export const benchmarks: Benchmark[] = [
	{
		name: "View: runtimes made for 20 changes of its options in one turn",
		async run() {
			const { renderer, view } = openView();
			await view.goToStart();
			const before = renderer.runtimes.length;
			for (let step = 1; step <= 20; step++) {
				// All 20 calls happen in one task, with scales from 1.05 to 2, and may lead to one
				// new runtime together.
				view.setOptions({ publicationStyleOptions: { fontSizeScaleFactor: 1 + step / 20 } });
			}
			await new Promise((resolve) => setTimeout(resolve, 500));
			return [{ value: renderer.runtimes.length - before, unit: "", limit: 1 }];
		},
	},
	{
		name: "View: locators written during 600 changes of the transform",
		async run() {
			const { view } = openView();
			await view.goToStart();
			await new Promise((resolve) => setTimeout(resolve, 500));
			let states = 0;
			let written = 0;
			view.addEngineEventListener("readerViewStateDataChanged", () => {
				states++;
				results.push(JSON.stringify(view.toJSON()).length);
			});
			results.push(view.toJSON());
			// Replaced only after the view was serialized once above, so that first writing isn't
			// counted. Later states are serialized too, yet the limit of 0 allows no locator to be
			// written anew.
			const write = Locator.prototype.toJSON;
			Locator.prototype.toJSON = function () {
				written++;
				return write.call(this);
			};
			for (let step = 0; step < 600; step++) {
				view.getTransformManager().applyTransform({ scale: 1.5, x: -(step % 150), y: -10 });
				await nextTask();
			}
			return [
				{ value: written, unit: "", limit: 0 },
				{ of: "states told", value: states, unit: "" },
			];
		},
	},
];
