/** In pixels. Larger ones are reduced, to no less than the canvas of a zoomed page has. */
const largestPicture = 2 ** 25;

/** Scanned pages have pictures of a hundred million pixels, more than a phone can draw. They get smaller while they are read. */
export const smallerPictures = [
	[
		`  static needsToBeResized(width, height) {
`,
		`  static needsToBeResized(width, height) {
    if (width * height > ${largestPicture}) {
      return true;
    }
`,
	],
	[
		"Math.sqrt(area / Math.min(maxJPXArea, MAX_AREA))",
		`Math.sqrt(area / Math.min(maxJPXArea, MAX_AREA, ${largestPicture}))`,
	],
	[
		`    return new ImageResizer(imgData, isMask)._createImage();
`,
		`    let factor = 2;
    while (this.needsToBeResized(imgData.width / factor, imgData.height / factor)) {
      factor++;
    }
    const { data, width, height } = reducePicture(imgData, factor, isMask);
    const bitmap = await createImageBitmap(new ImageData(data, width, height));
    return { ...imgData, data: null, bitmap, width, height };
`,
	],
	[
		`        const data = new Uint8ClampedArray(width * height * 4);
        convertBlackAndWhiteToRGBA({
          src: imgArray,
          dest: data,
          width,
          height,
          nonBlackColor: 0,
          inverseDecode
        });
        return ImageResizer.createImage({
          kind: ImageKind.RGBA_32BPP,
          data,
          width,
          height,
          interpolate
        });
`,
		`        return ImageResizer.createImage({ kind: 0, data: imgArray, width, height, interpolate }, inverseDecode);
`,
	],
	// A picture is enlarged to the size of its mask. Scanned text often is such a mask.
	[
		`  get drawWidth() {
    return Math.max(this.width, this.smask?.width || 0, this.mask?.width || 0);
  }
  get drawHeight() {
    return Math.max(this.height, this.smask?.height || 0, this.mask?.height || 0);
  }
`,
		`  get maskSize() {
    const { width = 0, height = 0 } = this.smask ?? this.mask ?? {};
    const factor = Math.max(Math.ceil(Math.sqrt(width * height / ${largestPicture})), 1);
    return [width, height].map(length => Math.floor(length / factor));
  }
  get drawWidth() {
    return Math.max(this.width, this.maskSize[0]);
  }
  get drawHeight() {
    return Math.max(this.height, this.maskSize[1]);
  }
`,
	],
];
