/*
 * What documents may hold that are shown beside the reader's own page. Elements and attributes of any other
 * name are taken out.
 */

export const htmlAttributes = names(`
	align alt autoplay border cellpadding cellspacing cite class clear colspan content controls controlslist
	coords datetime default dir draggable frame frameborder headers height hidden high href hreflang
	hspace http-equiv ibooks:readaloud ibooks:readaloud-turn-style ibooks:pause-readaloud id kind label lang loop
	low marginheight marginwidth max media min muted name open optimum playsinline poster rel reversed
	role rowspan rules scope scrolling shape sizes span src srclang start style summary title translate
	usemap valign value vspace width xml:id xml:lang
`);

/** Browsers hide `noscript` wherever scripts of the reader's own run. As an unknown element it shows its text. */
export const htmlElements = names(`
	style address article aside footer header h1 h2 h3 h4 h5 h6 hgroup main nav section blockquote dd
	dir div dl dt figcaption figure hr li ol p pre ul details summary a abbr b bdi bdo br cite code data
	dfn em i kbd mark q rb rp rt rtc ruby s samp small span strong sub sup time tt u var wbr area audio
	img map track video object picture source del ins caption col colgroup table tbody td tfoot
	th thead tr meter progress iframe acronym big blink center font strike x-lumestra-text-split
`);

/** These give a list its numbers. */
export const listElements = names("ol ul li");

/**
 * What these hold is no text, or none for the reader. All other elements that the lists don't know only stand around
 * their text.
 */
export const elementsWithoutText = names(`
	applet audio base button canvas case datalist embed frame frameset head input link meta noembed noframes
	object optgroup option param plaintext script select svg template textarea title xmp
`);

/** Of the unknown ones these are blocks. */
export const blockElements = names(`
	dialog fieldset form isindex legend listing menu multicol search
`);

/**
 * Serves elements in the MathML namespace and also those of a formula in the HTML namespace. Names
 * are compared as written, prefix included: xlink:href is found, the same attribute under another
 * prefix isn't. There is no style here, so formulas lose theirs unless the options add it. Being
 * listed isn't enough for href, src and altimg: their values still have to pass the checks for
 * schemes and data URLs.
 */
export const mathMlAttributes = names(`
	accent accentunder actiontype align alignmentscope altimg altimg-width altimg-height altimg-valign
	alttext bevelled charalign class close columnalign columnlines columnspacing columnspan columnwidth
	crossout decimalpoint denomalign depth dir display displaystyle edge equalcolumns equalrows fence
	form frame framespacing groupalign height href id indentalign indentalignfirst indentalignlast
	indentshift indentshiftfirst indentshiftlast indenttarget infixlinebreakstyle largeop length
	linebreak linebreakmultchar linebreakstyle lineleading linethickness location longdivstyle lspace
	lquote mathbackground mathcolor mathsize mathvariant maxsize minlabelspacing minsize movablelimits
	notation numalign open overflow position rowalign rowlines rowspacing rowspan rspace rquote
	scriptlevel scriptminsize scriptsizemultiplier selection separator separators shift side src
	stackalign stretchy subscriptshift supscriptshift symmetric voffset width xlink:href xmlns
`);

/**
 * Elements in the MathML namespace that aren't listed are removed with their text, since only HTML
 * and EPUB elements can become wrappers. So annotation goes, with the formula's source that it
 * often holds, while semantics and annotation-xml stay. The entry for math itself is needed for
 * formulas that declare their namespace.
 */
export const mathMlElements = names(`
	annotation-xml maction maligngroup malignmark math menclose merror mfenced mfrac mglyph mi
	mlabeledtr mlongdiv mmultiscripts mn mo mover mpadded mphantom mprescripts mroot mrow ms msline
	mspace msqrt mstyle mscarries mscarry msgroup msrow mstack msub msubsup msup munder munderover
	mtable mtext mtd mtr none semantics
`);

/**
 * Upper and lower case count: viewBox stays, viewbox in an XML chapter goes. The HTML parser
 * corrects the case of such names in SVG by itself. Besides listing names, this set marks an
 * element as SVG for the filter, which then refuses references to other files in values.
 * Animations keep values, keyTimes and dur, but from, to and by aren't listed and are dropped.
 */
export const svgAttributes = names(`
	accumulate additive alignment-baseline attributeName attributeType azimuth baseFrequency
	baseline-shift baseProfile bias calcMode class clip clipPathUnits clip-path clip-rule color
	color-interpolation color-interpolation-filters color-profile color-rendering cursor cx cy d
	diffuseConstant direction display divisor dominant-baseline dur dx dy edgeMode elevation end
	exponent externalResourceRequired fill fill-opacity fill-rule filter filterUnits flood-color
	flood-opacity font-family font-size font-size-adjust font-stretch font-style font-variant
	font-weight fr fx fy gradientTransform gradientUnits height href id image-rendering in in2 k1 k2 k3
	k4 kernelMatrix kernelUnitLength kerning keyPoints keySplines keyTimes lang lengthAdjust
	letter-spacing lighting-color limitingConeAngle local marker-end marker-mid marker-start
	markerHeight markerUnits markerWidth mask mask-type maskContentUnits maskUnits max media method min
	mode name numOctaves offset opacity operator order orient overflow paint-order path pathLength
	patternContentUnits patternTransform patternUnits pointer-events points pointsAtX pointsAtY
	pointsAtZ preserveAlpha preserveAspectRatio primitiveUnits r radius refX refY repeatCount repeatDur
	requiredExtensions requiredFeatures restart result rotate rx ry scale seed shape-rendering slope
	spacing specularConstant specularExponent spreadMethod startOffset stdDeviation stitchTiles style
	stop-color stop-opacity strikethrough-position strikethrough-thickness stroke stroke-dasharray
	stroke-dashoffset stroke-linecap stroke-linejoin stroke-miterlimit stroke-opacity stroke-width
	surfaceScale systemLanguage tabindex tableValues targetX targetY text-anchor text-decoration
	text-rendering textLength title transform transform-origin type unicode-bidi values vector-effect
	version viewBox visibility width word-spacing writing-mode x x1 x2 xChannelSelector xlink:href
	xlink:title xml:space xml:lang xmlns xmlns:xlink y y1 y2 yChannelSelector z
`);

/**
 * Looked up for elements in the SVG namespace only; an svg element in the HTML namespace is
 * removed as one without text. What isn't listed goes with its content, never as a wrapper:
 * foreignObject takes the HTML inside it along, and script, set and animate go, too. Of the listed
 * ones, image alone may keep a data URL, so feImage and use lose theirs.
 */
export const svgElements = names(`
	a animation animateMotion animateTransform circle clipPath defs desc discard ellipse feBlend
	feColorMatrix feComponentTransfer feComposite feConvolveMatrix feDiffuseLighting feDisplacementMap
	feDistantLight feDropShadow feFlood feFuncA feFuncB feFuncG feFuncR feGaussianBlur feImage feMerge
	feMergeNode feMorphology feOffset fePointLight feSpecularLighting feSpotLight feTile feTurbulence
	filter g image line linearGradient marker mask metadata mpath path pattern polygon polyline
	radialGradient rect stop style svg switch symbol text textPath title tspan use view
`);

/**
 * Allowed on elements of every namespace, in addition to the list for their kind. Others of the
 * same family, such as itemid and itemref, are dropped unless the options name them.
 */
export const structuredDataAttributes = names("vocab property typeof itemscope itemtype itemprop");

/**
 * A function declaration, because the constants above call it while the module loads; an arrow
 * function in a constant down here wouldn't exist yet. Trimming keeps the line breaks at both ends
 * from adding an empty name: "\n a b\n c\n" gives a, b and c. Names written twice count once.
 */
function names(text: string): ReadonlySet<string> {
	return new Set(text.trim().split(/\s+/));
}
