import { editComponents } from "./cssValues.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";

/**
 * What a custom property holds is told only by the properties that use it: the same black may be a text and a ground. So
 * the uses for one purpose get copies of their own, whose values are edited for it.
 */
export class CustomPropertyCopies {
	readonly #styles: DocumentStyles;
	readonly #suffix: string;
	readonly #edit: (value: string) => string;
	readonly #declared = new Set<string>();
	readonly #used = new Set<string>();

	constructor(styles: DocumentStyles, purpose: string, edit: (value: string) => string) {
		this.#styles = styles;
		this.#suffix = `-lumestra-${purpose}`;
		this.#edit = edit;
		styles.forEachBlock(({ declarations }) => {
			for (const { name } of declarations) {
				if (name.startsWith("--")) {
					this.#declared.add(name);
				}
			}
		});
	}

	/** Edits a value that serves the purpose, and lets it refer to the copies. */
	edit(value: string): string {
		const edited = this.#edit(value);
		if (this.#declared.size === 0 || !/var\(/i.test(edited)) {
			return edited;
		}
		return editComponents(edited, (component, functionName) => {
			if (functionName !== "var" || component.kind !== "ident" || !this.#declared.has(component.value)) {
				return null;
			}
			this.#used.add(component.value);
			return component.value + this.#suffix;
		});
	}

	/** Writes the copies that are used, once all uses are edited. */
	write(): void {
		// The value of a copy may use further ones, which this loop comes to as well.
		for (const name of this.#used) {
			this.#styles.forEachBlock((block) => {
				block.declarations = block.declarations.flatMap((declaration) =>
					declaration.name === name
						? [
								declaration,
								{ ...declaration, name: name + this.#suffix, value: this.edit(declaration.value) },
							]
						: [declaration],
				);
			});
		}
	}
}
