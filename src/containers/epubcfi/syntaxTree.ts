/**
 * The syntax tree of an EPUB CFI, the text that names a position or a range in an EPUB:
 * epubcfi(/6/4[chap01]!/4/10/3:10). Nodes that were parsed carry their place in the text as `srcOffset`.
 */
/** For embedders. */
export const EpubCfiNodeType = {
	ROOT: "ROOT",
	PATH: "PATH",
	LOCAL_PATH: "LOCAL_PATH",
	STEP_ELEMENT: "STEP_ELEMENT",
	STEP_TEXT: "STEP_TEXT",
	ASSERTION_TEXT_LOCATION: "ASSERTION_TEXT_LOCATION",
	ASSERTION_XML_ID: "ASSERTION_XML_ID",
	ASSERTION_GENERIC: "ASSERTION_GENERIC",
	PARAMETER: "PARAMETER",
	OFFSET_CHARACTER: "OFFSET_CHARACTER",
	OFFSET_TEMPORAL: "OFFSET_TEMPORAL",
	OFFSET_SPATIAL: "OFFSET_SPATIAL",
} as const;
export type EpubCfiNodeType = (typeof EpubCfiNodeType)[keyof typeof EpubCfiNodeType];

export const EpubCfiParserErrorType = {
	INVALID_RANGE_PATH: "INVALID_RANGE_PATH",
	INCOMPATIBLE_OFFSET_TYPE: "INCOMPATIBLE_OFFSET_TYPE",
	INVALID_CHARACTER_OFFSET: "INVALID_CHARACTER_OFFSET",
	INVALID_ASSERTION: "INVALID_ASSERTION",
	INVALID_EPUBCFI_START: "INVALID_EPUBCFI_START",
	INVALID_EPUBCFI_END: "INVALID_EPUBCFI_END",
	INVALID_PARAMETER: "INVALID_PARAMETER",
	PATH_ENDS_WITH_INDIRECTION: "PATH_ENDS_WITH_INDIRECTION",
	INVALID_SPATIAL_OFFSET: "INVALID_SPATIAL_OFFSET",
	INVALID_SPATIAL_OFFSET_VALUE: "INVALID_SPATIAL_OFFSET_VALUE",
	INVALID_STEP: "INVALID_STEP",
	INVALID_INDIRECTION: "INVALID_INDIRECTION",
	INVALID_TEMPORAL_OFFSET: "INVALID_TEMPORAL_OFFSET",
	MISSING_END_RANGE: "MISSING_END_RANGE",
	PATH_EMPTY: "PATH_EMPTY",
} as const;
export type EpubCfiParserErrorType = (typeof EpubCfiParserErrorType)[keyof typeof EpubCfiParserErrorType];

export interface IEpubCfiParserError {
	type: EpubCfiParserErrorType;
	srcOffset?: number | undefined;
	/** The text that was not expected. */
	value: string;
}

interface ParsedNode {
	srcOffset?: number | undefined;
}

export interface IEpubCfiRootNode extends ParsedNode {
	type: "ROOT";
	src: string;
	/** Whether characters were left out of the text before it was parsed. */
	srcModified: boolean;
	parentPath: IEpubCfiPathNode | null;
	/** A range runs from parent and start path to parent and end path. */
	rangeStartPath: IEpubCfiPathNode | null;
	rangeEndPath: IEpubCfiPathNode | null;
	errors: IEpubCfiParserError[];
}

export interface IEpubCfiPathNode extends ParsedNode {
	type: "PATH";
	localPaths: IEpubCfiLocalPathNode[];
	offset: EpubCfiOffsetNode | null;
	/** Whether the path was read up to its end in the text. */
	complete: boolean;
}

/** The steps inside one document. */
export interface IEpubCfiLocalPathNode extends ParsedNode {
	type: "LOCAL_PATH";
	steps: EpubCfiStepNode[];
	/** Whether the path starts in the document that the element before it refers to ("!"). */
	indirection: boolean;
}

/** Two times the position among the child elements, counted from 1; 0 stands before all children. */
export interface IEpubCfiElementStepNode extends ParsedNode {
	type: "STEP_ELEMENT";
	stepValue: number;
	assertion: IEpubCfiXmlIdAssertionNode | IEpubCfiGenericAssertionNode | null;
}

/** The run of text before the first child element is 1, the one after the first element is 3. */
export interface IEpubCfiTextStepNode extends ParsedNode {
	type: "STEP_TEXT";
	stepValue: number;
	assertion: IEpubCfiGenericAssertionNode | null;
}

export type EpubCfiStepNode = IEpubCfiElementStepNode | IEpubCfiTextStepNode;

export interface IEpubCfiXmlIdAssertionNode extends ParsedNode {
	type: "ASSERTION_XML_ID";
	xmlId: string;
	parameters: IEpubCfiParameterNode[];
}

/** At least one of the texts is set. */
export interface IEpubCfiTextLocationAssertionNode extends ParsedNode {
	type: "ASSERTION_TEXT_LOCATION";
	textBefore: string | null;
	textAfter: string | null;
	parameters: IEpubCfiParameterNode[];
}

export interface IEpubCfiGenericAssertionNode extends ParsedNode {
	type: "ASSERTION_GENERIC";
	parameters: IEpubCfiParameterNode[];
}

export type EpubCfiAssertionNode =
	IEpubCfiXmlIdAssertionNode | IEpubCfiTextLocationAssertionNode | IEpubCfiGenericAssertionNode;

export interface IEpubCfiParameterNode extends ParsedNode {
	type: "PARAMETER";
	name: string;
	values: string[];
}

export interface IEpubCfiCharacterOffsetNode extends ParsedNode {
	type: "OFFSET_CHARACTER";
	characterOffset: number;
	assertion: IEpubCfiTextLocationAssertionNode | IEpubCfiGenericAssertionNode | null;
}

/** A point in an image, in percent. */
export interface IEpubCfiSpatialOffsetNode extends ParsedNode {
	type: "OFFSET_SPATIAL";
	x: number;
	y: number;
	assertion: IEpubCfiGenericAssertionNode | null;
}

/** A moment in audio or video, which may have a point in the picture as well. */
export interface IEpubCfiTemporalOffsetNode extends ParsedNode {
	type: "OFFSET_TEMPORAL";
	seconds: number;
	x: number | null;
	y: number | null;
	assertion: IEpubCfiGenericAssertionNode | null;
}

export type EpubCfiOffsetNode =
	IEpubCfiCharacterOffsetNode | IEpubCfiSpatialOffsetNode | IEpubCfiTemporalOffsetNode;

export function createRootNode(): IEpubCfiRootNode {
	return {
		type: "ROOT",
		src: "",
		srcModified: false,
		parentPath: null,
		rangeStartPath: null,
		rangeEndPath: null,
		errors: [],
	};
}

export function createPathNode(): IEpubCfiPathNode {
	return { type: "PATH", localPaths: [], offset: null, complete: false };
}

/** The step to the place before an element's first child. */
export function createStartStep(): IEpubCfiElementStepNode {
	return { type: "STEP_ELEMENT", stepValue: 0, assertion: null };
}
