import { appendFileSync } from "node:fs";

/** Writes the names of tests that passed only at a second try into the file that SECOND_TRIES names. */
export default class SecondTryReporter {
	onTestRunEnd(modules) {
		for (const { children, project, relativeModuleId } of modules) {
			for (const test of children.allTests("passed")) {
				if (test.diagnostic()?.flaky) {
					appendFileSync(
						process.env.SECOND_TRIES,
						`${project.name}: ${relativeModuleId} > ${test.fullName}\n`,
					);
				}
			}
		}
	}
}
