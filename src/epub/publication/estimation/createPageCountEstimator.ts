/*
 * Picks the page count estimator that the publication's options ask for and hands it the list of
 * reader documents, which it keeps by reference.
 */
import {
	EpubPageCountEstimationAlgorithmType,
	type IEpubReaderPublicationOptions,
	type IPublicationResources,
} from "../../contracts.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import { CharacterCountPageEstimator } from "./CharacterCountPageEstimator.ts";
import { FileSizePageEstimator } from "./FileSizePageEstimator.ts";
import type { IPageCountEstimator } from "./pageCountEstimation.ts";

/** An unknown type counts as the default one. */
export function createPageCountEstimator(
	{ type, options }: IEpubReaderPublicationOptions["pageCountEstimationAlgorithm"],
	readerDocuments: readonly EpubReaderDocument[],
	resources: IPublicationResources,
): IPageCountEstimator {
	// The options carry media weights, which mean nothing to file sizes; that estimator needs the
	// resource provider instead, asked for in its branch alone.
	return type === EpubPageCountEstimationAlgorithmType.CHARACTERS
		? new CharacterCountPageEstimator(options, readerDocuments)
		: new FileSizePageEstimator(readerDocuments, resources.getResourceProvider());
}
