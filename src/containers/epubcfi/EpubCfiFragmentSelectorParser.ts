import { FragmentSpecificationIri, type IFragmentSelectorParser } from "../../core/locators/ISelector.ts";
import { EpubCfiParser } from "./EpubCfiParser.ts";
import { EpubCfiSelector } from "./EpubCfiSelector.ts";
import { cfiStart } from "./EpubCfiTokenizer.ts";

/** Lets locators of EPUBs carry CFIs. A text with mistakes in it still gives the selector it can. */
export class EpubCfiFragmentSelectorParser implements IFragmentSelectorParser {
	canParseFragment(fragment: string): boolean {
		return fragment.startsWith(cfiStart);
	}

	getFragmentSpecificationIri(): string {
		return FragmentSpecificationIri.EPUB3;
	}

	parseFragment(fragment: string): EpubCfiSelector | null {
		const root = EpubCfiParser.parse(fragment);
		return root.parentPath && new EpubCfiSelector(root);
	}
}
