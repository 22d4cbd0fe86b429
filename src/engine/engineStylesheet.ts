/**
 * Builds one string of CSS from constants when the module loads. The colour reaches the loader
 * twice, as the spinner's border and as the stroke inside the picture, which the stylesheet embeds
 * as a data URL. Annotation layers let the pointer through to the page; with the input-events
 * modifier class, the direct children of each annotation catch it again.
 */
const loaderColour = "#8a8a8a";

/**
 * Encoding keeps the SVG whole inside the quoted url(): a raw double quote would end the CSS
 * string, and a raw # would start a URL fragment, so "#8a8a8a" becomes "%238a8a8a".
 */
const loaderPicture = encodeURIComponent(
	`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="${loaderColour}">` +
		'<path d="M12 7C9.5 5.5 6.5 5 3 5v13c3.5 0 6.5.5 9 2 2.5-1.5 5.5-2 9-2V5c-3.5 0-6.5.5-9 2v13"/></svg>',
);

/** The rules that views, loaders and annotations rely on. */
export const engineStylesheet = `
.lumestra-custom-page-content {
	position: absolute;
	left: 0;
	top: 0;
	width: 100%;
	height: 100%;
	overflow: auto;
	touch-action: none;
}
.lumestra-custom-page-content--center {
	display: flex;
	flex-direction: column;
	align-items: center;
	justify-content: center;
}
.lumestra-loader {
	display: flex;
	flex-direction: row;
	align-items: center;
	position: relative;
	width: 42px;
	height: 42px;
}
.lumestra-loader__spinner {
	position: absolute;
	width: 100%;
	height: 100%;
	background: transparent;
	border-radius: 50% 50%;
	border-right: 1px solid ${loaderColour};
	opacity: .7;
	animation: lumestra-loader__spinner--roll 3s infinite;
}
.lumestra-loader__picture {
	position: absolute;
	left: 15%;
	top: 15%;
	width: 70%;
	height: 70%;
	background: url("data:image/svg+xml,${loaderPicture}") 50% / contain no-repeat;
}
@keyframes lumestra-loader__spinner--roll {
	from { transform: rotate(0); }
	to { transform: rotate(1turn); }
}
.lumestra-readerview--no-user-select,
.lumestra-reader-view-annotation-layer--disable-text-selection {
	-webkit-user-select: none;
	user-select: none;
}
.lumestra-renderer-runtime-container {
	position: absolute;
	left: 0;
	top: 0;
	right: 0;
	bottom: 0;
	z-index: 1;
}
.lumestra-reader-view-annotation-layer {
	pointer-events: none;
}
.lumestra-reader-view-annotation-layer--input-engine-events-enabled .lumestra-reader-view-annotation > * {
	pointer-events: auto !important;
}
`;
