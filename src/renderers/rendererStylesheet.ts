/** The rules that all renderers build on. Safari knows "backface-visibility" only with its prefix before version 15.4. */
export const rendererStylesheet = `
.lumestra-renderer-paginated {
	position: absolute;
	left: 0;
	top: 0;
	box-sizing: border-box;
	transform-origin: 0 0;
}
.lumestra-renderer-paginated--moving iframe {
	pointer-events: none;
}
.lumestra-renderer-loader {
	position: absolute;
	left: 0;
	top: 0;
	box-sizing: border-box;
	width: 100%;
	height: 100%;
	opacity: 0;
	transition: opacity .15s ease-out;
	pointer-events: none;
	z-index: 100;
}
.lumestra-renderer-scrolled-document {
	position: absolute;
	left: 0;
	top: 0;
	right: 0;
	bottom: 0;
	overflow-x: hidden;
	overflow-y: auto;
	-webkit-overflow-scrolling: touch;
	touch-action: pan-y;
	transform-origin: 0 0;
}
.lumestra-renderer-scrolled-document > div {
	position: relative;
	overflow: hidden;
}
.lumestra-renderer-scrolled-document > .lumestra-renderer-scrolled-document--offscreen-page {
	position: absolute;
	left: -10000px;
	top: 0;
	height: 0;
	overflow: hidden;
	visibility: hidden;
}
.lumestra-paged-view-single-page-swipe,
.lumestra-paged-view-spread-swipe {
	overflow: hidden;
	z-index: 1;
}
.lumestra-paged-view-single-page-swipe__container,
.lumestra-paged-view-spread-swipe__container {
	display: flex;
	align-items: flex-start;
	position: absolute;
	left: 0;
	top: 0;
	z-index: 2;
}
.lumestra-paged-view-spread-swipe__container--left {
	justify-content: flex-end;
}
.lumestra-paged-view-single-page-swipe__page-container,
.lumestra-paged-view-spread-swipe__page-container {
	flex-shrink: 0;
	position: relative;
	overflow: hidden;
	background: #fff;
}
.lumestra-paged-view-single-page-swipe__page-container--background-shadow,
.lumestra-paged-view-spread-swipe__page-container--background-shadow {
	box-shadow: 0 5px 20px rgba(0,0,0,.2);
}
.lumestra-paged-view-flip-book {
	opacity: 0;
}
.lumestra-paged-view-flip-book__container {
	position: absolute;
	left: 0;
	top: 0;
	box-sizing: border-box;
	overflow: hidden;
	background: #fff;
	-webkit-backface-visibility: hidden;
	backface-visibility: hidden;
	visibility: hidden;
}
.lumestra-paged-view-flip-book__container--flip-shadow {
	background: #000;
	opacity: 0;
	pointer-events: none;
}
.lumestra-paged-view-flip-book__page-fold-shadow {
	position: absolute;
	left: 0;
	top: 0;
	width: 100%;
	height: 100%;
	pointer-events: none;
	z-index: 1000;
}
.lumestra-paged-view-stack {
	overflow: visible;
	z-index: 0;
}
.lumestra-paged-view-stack__container {
	position: absolute;
	left: 0;
	top: 0;
	overflow: hidden;
	background: #fff;
	-webkit-backface-visibility: hidden;
	backface-visibility: hidden;
	transform-style: flat;
	visibility: hidden;
}
.lumestra-paged-view-stack__shadow {
	width: auto;
	height: auto;
	background: #000;
	box-shadow: 0 0 0 3px #000;
	pointer-events: none;
}
.lumestra-paged-view-stack__shadow--x,
.lumestra-paged-view-stack__shadow--y {
	top: 3px;
	right: 3px;
	bottom: 3px;
	left: 3px;
}
`;
