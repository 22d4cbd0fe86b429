/**
 * What a chapter may cost. Books come from strangers, and a browser that lays out or draws too much at once answers
 * nobody meanwhile. All limits lie far above what books hold that were made to be read.
 */
export const chapterLimits = {
	// Markup
	/** Of all kinds, with comments. A whole Bible with a mark at each verse has half of it. */
	tags: 500_000,
	/** Of a chapter that has more of them than bytes in the archive. Each line of a text takes some bytes, even if it is short. */
	tagsWithoutBytes: 100_000,
	/** Of all elements together, in drawings too. A novel with an element for each word has less than half of it. */
	allAttributes: 500_000,
	/** Of one element. Browsers search all of them for each. */
	attributes: 200,
	/** Of text and markup. */
	characters: 10_000_000,
	/** In the archive. A chapter that is packed no tighter may be longer. */
	charactersInByte: 10,
	/** Text that was copied from some web pages has fifty at each element. */
	customPropertiesInAttributes: 25_000,
	/** Those made from PDFs have an element for each word, or even for each letter. */
	elementsOnFixedPage: 10_000,
	/** All are laid out at once, and breaking words at their syllables takes Chromium six microseconds a letter. */
	lettersOnFixedPage: 100_000,

	// Elements
	/** Of audio, and as many of video: a millisecond each. */
	players: 500,
	/** In the text. They load with the chapter, so browsers lay all of them out at once. */
	pictures: 20_000,
	/** Of pictures and players, and their captions. WebKit looks at all that belong together whenever one is added. */
	sources: 5000,
	/** Of each kind that forms can have, and as many options. WebKit puts them in order one by one. */
	fields: 5000,
	/** Browsers build each that asks for a date out of a dozen others. */
	inputs: 2500,
	/** Of a chapter with fields for long texts. Browsers take three microseconds for each in one, shown or not. */
	linesWithTextFields: 100_000,
	/** Of tags in the same group of fields, text field or title, for all together. Each takes up to 40 nanoseconds. */
	pairsInGroups: 10_000_000,
	/** Each brings a tree of its own, and browsers look for others of its name. */
	details: 2000,
	/** Of chapters that were put into one file as they were. Browsers add the attributes of each to the first one. */
	bodies: 1000,
	/** WebKit looks at all that name a colour for the window whenever one is added. */
	metaElements: 1000,
	/** Up to 20 milliseconds each. */
	frames: 50,
	framesInFrame: 5,
	/** One that holds more gets the direction of its first letter. */
	elementsWithAutomaticDirection: 1000,
	/** Elements without content. They take no height, so all would belong to one page. Boards of coloured boxes have a thousand. */
	emptyInARow: 1100,

	// Text
	/** Accents and vowel signs on one letter. */
	marksInARow: 40,
	/** In texts that are full of them. Chromium takes ten microseconds for each. */
	tabs: 20_000,
	/** Of one text, for all marks together that turn its direction. WebKit takes up to four nanoseconds for each. */
	lettersForMarks: 10_000_000,
	/** Of Japanese where no line may break within a phrase. Chromium takes thirty microseconds for each. */
	lettersInPhrases: 20_000,
	/** With a direction of their own, in one paragraph. Chromium goes through all changes of direction for each. */
	directionsInBlock: 5000,
	/**
	 * That write quotation marks as their language has them. Browsers go through all of them for each. A chapter with more
	 * has plain ones.
	 */
	quotes: 5000,
	/** Readings and all others. A whole sentence has some dozens. */
	elementsInRuby: 500,
	/** Readings on both sides take one. A hundred in each other take Chromium two seconds. */
	rubiesInRuby: 10,
	/** Some books have a whole chapter in one. */
	blocksInPhrase: 300,
	/**
	 * Elements that styles put into the lines of one paragraph, where names tell of blocks. Browsers lay all of them out anew for
	 * each part of a chapter that is shown.
	 */
	blocksInLine: 10_000,

	// Lists and tables
	/** Items of lists that have a number of their own. Those behind them count on. */
	numberedItems: 1000,
	/** Of one list. Each that comes changes the numbers of all before it. */
	itemsCountedDown: 5000,
	/** Of lists in lists. */
	depthOfLists: 20,
	/** Browsers keep a record for each column, and with joined borders for each column in each row. */
	columns: 1000,
	/**
	 * That cells cover in rows below their own. Browsers enter each cell in all of them. Groups of columns may name as many
	 * columns.
	 */
	coveredPlaces: 20_000,

	// Formulas
	/** In one part of a formula. Browsers look at all of them whenever one is added. */
	siblingsInFormulas: 1000,
	/** Of elements in the same formula, for all long ones together. Each takes two nanoseconds. */
	pairsInFormulas: 200_000_000,
	/** Different ones, by attributes of their own. WebKit looks through a dozen families of fonts for each. */
	sizesInFormulas: 30,
	/**
	 * In pixels, of all long gaps and brackets that say how long they are. Browsers piece brackets together to that length, and
	 * take a third of a microsecond for each pixel.
	 */
	spaceInFormulas: 300_000,
	/** By a style. Brackets above and beside them are pieced together as well, and can have a million pixels each. */
	longPartsOfFormulas: 30,
	/** All are laid out at once. One that is longer is left empty. */
	elementsInFormula: 10_000,
	/** WebKit measures each twice for the one that it stands on, and thirty would take an hour. */
	fractionsOnFractions: 8,

	// Rules of stylesheets
	/**
	 * By the selectors of all rules: `h1 ~ p` compares each paragraph with all siblings before it, in up to 25
	 * nanoseconds each.
	 */
	comparedElements: 40_000_000,
	/** Of those that ask for siblings. The siblings of whatever is cut are compared with each. */
	siblingSelectors: 20,
	/** To all elements of a chapter, by the selectors that end in the same name. Each takes twenty nanoseconds. */
	appliedDeclarations: 25_000_000,
	/** Browsers look for each among all others. */
	layers: 5000,
	/** Rules for some screens or browsers only. WebKit asks anew for each whenever a page is made. */
	conditions: 5000,
	/** Of rules inside a rule. Each level can repeat the selectors around it, so they multiply. */
	depthOfRules: 3,
	/** Of all rules inside rules, in characters, once they hold the selectors around them. WebKit takes microseconds for each. */
	nestedSelectors: 200_000,

	// Values of styles
	/** That one value names. Browsers keep a record of each, for each element anew. */
	countersOfElement: 50,
	/** Characters that one value of `content` writes, before or after each paragraph. */
	generatedText: 1000,
	/** Each can refer to the next one. Browsers follow them by calls within calls, and crash at some thousand. */
	customProperties: 1000,
	/**
	 * Of the values of one element, for all that stand side by side. A browser reads them anew for each, even where it is
	 * hidden, in up to a fifth of a microsecond.
	 */
	partsOfValues: 3_000_000,
	/** Of one element: between them, and between the numbers of their curves. */
	commasInAnimations: 20,
	/** Browsers work out the styles of all of them for each picture that they show. */
	animatedElements: 2000,
	/** Declarations of one animation. Browsers go through them for each element. */
	keyframes: 500,
	/** Behind one element, or in its mask. Chromium takes ten microseconds to draw each. */
	layersOfPictures: 50,

	// Fonts
	/** Chinese ones come in a hundred parts, for each weight anew. */
	fontFaces: 500,
	/**
	 * Of one family that have the same character: each weight and slant has one. WebKit looks into all of them, for each size
	 * of letters anew.
	 */
	facesOfCharacter: 50,
	/** That the styles name and the book doesn't hold. Browsers look for each on the device, in every document anew. */
	fontFamilies: 300,
	/**
	 * Sizes, weights and the like that the styles name. WebKit takes up to three milliseconds to find a font for each, and finds
	 * all of them anew when the page changes its height. Books that were made from PDFs have some hundred.
	 */
	fonts: 250,
	/** Or languages. Sizes count from those around them, so that fifty inside fifty others make 2,500. */
	fontsInAttributes: 3000,

	// Boxes
	/** Pairs of them, in a chapter with grids of a hundred columns, or whose gaps are filled. */
	siblingsInLargeGrids: 1_000_000,
	/** WebKit keeps records for each of them, in each grid. */
	linesOfGrid: 1000,
	/** First letters included. Browsers compare each with all before it. A chapter with more has none. */
	floats: 3000,
	/** Of one chapter, which can all stand beside the same one. */
	blocksBesideFloat: 3000,
	/** In pixels, of a box that styles make several pages high. */
	heightOfBox: 2000,
	/** Higher than that. WebKit moves each line past all floats beside it, and high ones stand beside thousands. */
	tallBoxes: 50,
	/** That could be scrolled, also where they only hide what sticks out. WebKit goes through all of them for each that is shown. */
	scrollers: 6000,
	/** That may show bars to scroll by. WebKit lays out each again where it does. */
	scrollbars: 3000,
	/** Elements that stand where their styles say. WebKit lays out all of them anew whenever the text around them changes. */
	placedElements: 12_000,
	/**
	 * Tables, grids and the like by a style, which text can't run through. WebKit lays out all of them anew whenever one that stands
	 * beside them changes.
	 */
	closedBlocks: 12_000,
	/** By `!important`. In style attributes nothing can overrule them, to lay out a long chapter bit by bit. */
	insistentDisplays: 3000,

	// What a page paints
	/**
	 * In pixels, of dots and dashes around all boxes on a page that have round corners. WebKit takes five microseconds for
	 * each.
	 */
	brokenLines: 200_000,
	/** That styles apply to elements, pictures for the night not counted. WebKit takes a millisecond for each. */
	filtersOnPage: 300,
	/**
	 * The squares of the radii of shadows in CSS, for all elements of a chapter. Blurs of elements take the room of
	 * many.
	 */
	blurredArea: 25_000_000,
	/** For all elements of a chapter, blurred or not. Pictures can be made of hundreds of them. */
	sharpShadows: 20_000,
	/** That hide what sticks out of them. Chromium takes fifty microseconds to draw each, and one page can show all. */
	clippedElements: 15_000,
	/** With more shadows behind their letters than a few. WebKit takes half a millisecond to draw one with twenty. */
	shadowedPhrases: 1000,
	/** Translucent elements inside half a dozen others. Chromium draws a picture for each, and takes ten milliseconds for a large one. */
	nestedVeils: 20,
	/** Elements that styles turn in space. Browsers draw each apart from the others, and WebKit takes milliseconds for one. */
	layersOfPage: 500,
	/**
	 * That can stand before, behind and across each other. Chromium cuts each by all others, and takes more than ten seconds for two
	 * hundred.
	 */
	planesInSpace: 100,

	// Pictures
	/** Of one picture. Chromium stops the page until one that takes more than 256 MB is decoded, and may run out of memory. */
	pixels: 2 ** 26,
	/** Decoded while the page waits. Those of cameras take seconds. */
	pixelsAtOnce: 2 ** 23,
	/**
	 * Of all pictures on a page together, without those that photographs have. WebKit stops the page to decode some, for a
	 * second or two, but a page that was scanned finely, with 600 dots to an inch, has 35 million.
	 */
	cheapPixels: 36_000_000,
	/** The same for all pictures in a chapter's styles. */
	cheapPixelsInStyles: 2 ** 24,
	/** Of pictures that text runs around, for each element anew. Browsers look at each point, in up to 50 nanoseconds. */
	pixelsInShapes: 2 ** 23,
	/** In bytes, for all pictures of a chapter that show the same one. Each is drawn anew. */
	copiedDrawing: 30_000_000,
	/** In bytes, for all pictures that repeat others. WebKit takes up to a tenth of a second for a million. */
	drawingsOnPage: 4_000_000,
	/** In bytes, for all that repeat others in styles, or in a chapter that loads its pictures by itself. */
	drawingsInChapter: 8_000_000,
	/** Of a drawing in a file of its own, be it a picture or a page, and of all on a page together. Maps have some ten thousand. */
	tagsOfDrawing: 100_000,
	/** Of all drawings that load with a chapter. Browsers take ten microseconds for each, and the first page waits for them. */
	tagsOfDrawingsAtOnce: 30_000,
	/** Of drawings that stand in the text. Chapters with formulas drawn letter by letter have some ten thousand. */
	shapesInText: 75_000,

	// Drawings
	/** Groups can copy groups, so that a line of text draws a million shapes; 5,000 take a third of a second. */
	copiesOfGroups: 5000,
	/** Each needs a `use` of its own. Formulas draw every letter so, in long chapters many thousand. */
	copiesOfShapes: 20_000,
	/** WebKit goes through all that wait for their target whenever one goes. */
	copiesOfNothing: 1000,
	/** Browsers follow copies of copies, and we count them, by calls within calls. */
	depthOfCopies: 1000,
	/** Clips, masks and markers, which can refer to others as well. */
	paintedThroughReferences: 50_000,
	/** Gradients, clips and the like. */
	paintSources: 5000,
	/** From one side of a drawing to the other, by all its lines together. */
	crossings: 100_000,
	/** Different ones with arcs or continued curves, in characters. Each arc takes thirty microseconds to be measured. */
	bentLines: 1_000_000,
	stopsInGradient: 1000,
	/** That take over from each other what they lack. */
	chainedGradients: 20,
	/** Strokes of broken lines. Browsers draw each, in every tile of the page anew. */
	dashes: 1_500_000,
	/** In letters, for each drawing. */
	textInDrawing: 400_000,
	/** Each by a number of its own. */
	placedLetters: 30_000,
	/** Texts can run along lines. Their descriptions are read anew for each, in characters. */
	linesUnderText: 2_000_000,
} as const;
