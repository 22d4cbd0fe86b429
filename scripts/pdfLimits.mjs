/**
 * The PDF library draws in the page's thread and rests between the steps of a page, but not within one. A few bytes can
 * make a step endless: letters that are drawings with letters, or a gradient of large triangles on each other.
 */
const mostInnerSteps = 10_000;
/** The same for letters. Each step can take twenty microseconds. */
const mostLetterSteps = 5000;
/** Of all lines in such a step, in pixels. */
const longestInnerLines = 10_000_000;
/** Of the lines that are drawn between two rests, in pixels. */
const longestStep = 300_000;
/** Of all triangles in the gradients of a page. A gradient's picture has 9 million at most. */
const mostGradientPixels = 100_000_000;
/** What one gradient may take of those that are left. */
const gradientShare = 1 / 4;
/** In pixels. Finer ones look like a line, and a browser draws millions of them. */
const smallestDash = 0.05;
/** In one path. */
const mostDashes = 100_000;
/** As much as a line of so many pixels. */
const costOfDash = 10;
/** A picture of 4 million pixels as much as 80,000 of a line. */
const costOfPixel = 0.02;
/** Each group, mask and pattern has a canvas of its own, which takes as long as so many steps, and one for so many pixels. */
const stepsOfCanvas = 10;
const pixelsOfStep = 3000;
/** Of a pattern's pieces on each other, in a row. */
const mostOverlaps = 30;
/** Of all the shapes that a drawing is cut to at a time, in pixels. */
const longestClips = 10_000_000;
const mostClipLetters = 3000;

/** For its part in the page. */
export const drawingLimits = [
	// Ten large pictures take a second.
	["const EXECUTION_STEPS = 10;", "const EXECUTION_STEPS = 1;\nlet innerSteps = 0;\nlet drawnLength = 0;"],
	// Only the page itself has something that goes on with it later.
	[
		`    let fnId, fnArgs;
    while (true) {
`,
		`    let fnId, fnArgs;
    if (continueCallback) {
      drawnLength = 0;
    }
    while (true) {
      if (continueCallback) {
        innerSteps = 0;
      } else if (
        ++innerSteps > (this.current.font?.isType3Font ? ${mostLetterSteps} : ${mostInnerSteps}) ||
        drawnLength > ${longestInnerLines}
      ) {
        return i;
      }
`,
	],
	// Browsers note down what is drawn, and draw it when the page rests.
	[
		`      if (chunkOperations && ++steps > EXECUTION_STEPS) {
        if (Date.now() > endTime) {
`,
		`      if (chunkOperations && ++steps > EXECUTION_STEPS) {
        if (Date.now() > endTime || drawnLength > ${longestStep}) {
`,
	],
	[
		`    Util.axialAlignedBoundingBox(minMax, getCurrentTransform(this.ctx), this.current.minMax);
    this[op](opIdx, path);
`,
		`    const transform = getCurrentTransform(this.ctx);
    drawnLength += path.drawnLength * Math.hypot(transform[0], transform[1]);
    Util.axialAlignedBoundingBox(minMax, transform, this.current.minMax);
    this[op](opIdx, path);
`,
	],
	[
		`  rescaleAndStroke(path, saveRestore) {
`,
		`  rescaleAndStroke(path, saveRestore) {
    const lineDash = this.ctx.getLineDash();
    if (lineDash.length > 0) {
      const { a, b, c, d } = this.ctx.getTransform();
      const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d));
      const dash = lineDash.reduce((sum, length) => sum + length, 0) / lineDash.length;
      const dashes = path.drawnLength / dash;
      if (dash * scale < ${smallestDash} || dashes > ${mostDashes}) {
        this.ctx.setLineDash([]);
      } else {
        drawnLength += dashes * ${costOfDash};
      }
    }
`,
	],
	[
		`    const scaled = this._scaleImage(imgToPaint, getCurrentTransformInverse(ctx));
`,
		`    drawnLength += width * height * ${costOfPixel};
    innerSteps += width * height / ${pixelsOfStep};
    const scaled = this._scaleImage(imgToPaint, getCurrentTransformInverse(ctx));
`,
	],
	[
		`  getCanvas(id, width, height) {
`,
		`  getCanvas(id, width, height) {
    innerSteps += ${stepsOfCanvas} + width * height / ${pixelsOfStep};
`,
	],
	[
		`      const ii = redrawHorizontally ? Math.floor(width / xstep) : 0;
      const jj = redrawVertically ? Math.floor(height / ystep) : 0;
`,
		`      const ii = redrawHorizontally ? Math.min(width / xstep, ${mostOverlaps}) : 0;
      const jj = redrawVertically ? Math.min(height / ystep, ${mostOverlaps}) : 0;
`,
	],
	[
		`      drawImageAtIntegerCoords(ctx, imgToPaint, entry.x, entry.y, entry.w, entry.h, 0, -1, 1, 1);
`,
		`      drawnLength += entry.w * entry.h * ${costOfPixel};
      drawImageAtIntegerCoords(ctx, imgToPaint, entry.x, entry.y, entry.w, entry.h, 0, -1, 1, 1);
`,
	],
	// They are applied again after each rest.
	[
		`  consumePath(opIdx, path, clipBox) {
`,
		`  admitsClip(path) {
    const { a, b } = this.ctx.getTransform();
    this.current.clipLength = (this.current.clipLength ?? 0) + (path?.drawnLength ?? 0) * Math.hypot(a, b);
    return this.current.clipLength < ${longestClips};
  }
  consumePath(opIdx, path, clipBox) {
`,
	],
	[
		`      if (!isEmpty) {
        if (this.pendingClip === EO_CLIP) {`,
		`      if (!isEmpty && this.admitsClip(path)) {
        if (this.pendingClip === EO_CLIP) {`,
	],
	[
		`      ctx.clip(newPath);
    }
    delete this.pendingTextPaths;`,
		`      if (this.admitsClip(newPath)) {
        ctx.clip(newPath);
      }
    }
    delete this.pendingTextPaths;`,
	],
	[
		`    const isAddToPathSet = !!(textRenderingMode & TextRenderingMode.ADD_TO_PATH_FLAG);
    const patternFill = `,
		`    const isAddToPathSet = !!(textRenderingMode & TextRenderingMode.ADD_TO_PATH_FLAG) && !(this.pendingTextPaths?.length > ${mostClipLetters});
    const patternFill = `,
	],
	[
		`    for (const figure of this._figures) {
      drawFigure(data, figure, context);
    }
`,
		`    const pixelsLeft = cachedCanvases.gradientPixelsLeft ?? ${mostGradientPixels};
    context.pixelsLeft = pixelsLeft * ${gradientShare};
    for (const figure of this._figures) {
      drawFigure(data, figure, context);
    }
    innerSteps += (pixelsLeft * ${gradientShare} - context.pixelsLeft) / ${pixelsOfStep};
    cachedCanvases.gradientPixelsLeft = pixelsLeft * ${1 - gradientShare} + context.pixelsLeft;
`,
	],
	[
		`    let j = rowSize * y + x1_ * 4;
`,
		`    if (context.pixelsLeft < 0) {
      return;
    }
    context.pixelsLeft -= x2_ - x1_ + 1;
    let j = rowSize * y + x1_ * 4;
`,
	],
];

/** Parts of a page that are drawn again wherever they are named, also by each other. Maps have thousands of signs. */
const mostForms = 30_000;
/** Chapters within chapters. No message can hold them at any depth. */
const deepestOutline = 100;

/** The page rests between the steps of a drawing, and a text is one. */
const longestText = 500;
/** The same where each letter is a drawing, which can have a thousand lines. */
const longestDrawnText = 4;

/** Of all drawn letters in a font, which come to the page at once. */
const mostFontSteps = 20_000;

/** In one character map. Fonts have 65,536 letters at most, but a range can name millions in some bytes. */
const mostCodes = 200_000;

/** Of the layers that parts of a page belong to, for all parts together. A few bytes can name a million for each. */
const mostLayerTests = 1_000_000;
/** Of one picture, and of those on a page that come before another one: all are kept until it is drawn. */
const mostPixels = 150_000_000;
/** In pixels. Larger ones are reduced, to no less than the canvas of a zoomed page has. */
const largestPicture = 2 ** 25;
/** In bytes, of anything packed in the file: as many as 90 million pixels take in colour. */
const longestUnpacked = 2 ** 28;
const packedPiece = 2 ** 16;
/** Numbers and commands that draw one letter, with what they call. It takes about three of them for a point. */
const longestLetterCode = 15_000;
/** On a page. Each has its file in the memory, even those that come with the library. */
const mostFonts = 500;
/** Of the lists in all forms of a file. Many can share a long one, and each has a copy. */
const mostOptions = 1_000_000;
/** Links, notes, stamps and fields on a page. Each link becomes an element, all else is a drawing of its own. */
const mostAnnotations = 5000;
/** The highest number that an object of a file may have. Its table can claim a billion of them in a few bytes. */
const mostObjects = 8_388_607;
/** Files with more are refused (`PdfPublication.ts`). Each is in the memory when they have to be counted. */
const mostPages = 100_000;

/** For what the library does in its worker, which would fill the memory or never answer. */
export const workerLimits = [
	[
		`      const value = data[j++];
      let validationCommand = null;
`,
		`      if ((state.steps = (state.steps ?? 0) + 1) > ${longestLetterCode}) {
        return false;
      }
      const value = data[j++];
      let validationCommand = null;
`,
	],
	[
		`        streamState.entryNum = i;
`,
		`        if (Math.abs(first + i) > ${mostObjects}) {
          throw new FormatError("Too many objects.");
        }
        streamState.entryNum = i;
`,
	],
	[
		`    while (queue.length > 0) {
      const queueItem = queue.at(-1);
`,
		`    while (queue.length > 0 && pageIndex <= ${mostPages}) {
      const queueItem = queue.at(-1);
`,
	],
	// It makes one step of the same picture at a thousand places.
	["const MAX_IMAGES_IN_BLOCK = 1000;", "const MAX_IMAGES_IN_BLOCK = 50;"],
	[
		`  addOp(fn, args) {
    this.optimizer.push(fn, args);
    this.weight++;
`,
		`  addOp(fn, args) {
    if (fn === OPS.showText) {
      const areDrawn = args[0].some(glyph => glyph?.operatorListId !== undefined);
      const longest = areDrawn ? ${longestDrawnText} : ${longestText};
      if (args[0].length > longest) {
        for (let i = 0; i < args[0].length; i += longest) {
          this.addOp(fn, [args[0].slice(i, i + longest)]);
        }
        return;
      }
    }
    this.optimizer.push(fn, args);
    this.weight++;
`,
	],
	// More of a pattern is never drawn, and all of it comes to the page at once.
	[
		`  getIR() {
    return {
      fnArray: this.fnArray,
`,
		`  getIR() {
    this.fnArray.splice(${mostInnerSteps});
    this.argsArray.splice(${mostInnerSteps});
    return {
      fnArray: this.fnArray,
`,
	],
	[
		`          charProcOperatorList[key] = operatorList.getIR();
`,
		`          font.drawnSteps = (font.drawnSteps ?? 0) + operatorList.length;
          if (font.drawnSteps > ${mostFontSteps}) {
            throw new FormatError("Too many steps.");
          }
          charProcOperatorList[key] = operatorList.getIR();
`,
	],
	...["mapCidRange", "mapBfRange", "mapBfRangeToArray"].map((name) => [
		`    if (high - low > MAX_MAP_RANGE) {
      throw new Error("${name} -`,
		`    if ((this.codes = (this.codes ?? 0) + Math.abs(high - low)) > ${mostCodes}) {
      throw new Error("${name} -`,
	]),
	// Functions of functions that share their parts would double with each level.
	["      fns.push(this.parse(factory, xref.fetchIfRef(fn)));", "      fns.push(factory.create(fn));"],
	// A clip takes the whole of the next path. It may have been sent to the page already.
	[
		`                operatorList.addOp(OPS.constructPath, [fn, [new Float32Array(pathBuffer)], pathMinMax.slice()]);
`,
		`                const isClip = [undefined, OPS.clip, OPS.eoClip].includes(operatorList.fnArray.at(-1));
                const isLine = !isClip && (fn === OPS.stroke || fn === OPS.closeStroke);
                for (const path of cutPath(new Float32Array(pathBuffer), pathMinMax, isLine)) {
                  operatorList.addOp(OPS.constructPath, [fn, [path], pathMinMax.slice()]);
                }
`,
	],
	[
		`localColorSpaceCache, seenRefs) {
    const {
      dict
    } = xobj;
`,
		`localColorSpaceCache, seenRefs) {
    if ((task.forms = (task.forms ?? 0) + 1) > ${mostForms}) {
      return;
    }
    const {
      dict
    } = xobj;
`,
	],
	[
		`              const currentState = stateManager.state.clone();
              const xObjStateManager`,
		`              if ((task.forms = (task.forms ?? 0) + 1) > ${mostForms}) {
                resolveXObject();
                return;
              }
              const currentState = stateManager.state.clone();
              const xObjStateManager`,
	],
	[
		`          parent: outlineItem
`,
		`          parent: (i.depth ?? 0) < ${deepestOutline} ? outlineItem : i.parent,
          depth: (i.depth ?? 0) + 1
`,
	],
	[
		`          parent: i.parent
`,
		`          parent: i.parent,
          depth: i.depth
`,
	],
	[
		`      const raw = array[i];
      const object = this.xref.fetchIfRef(raw);
      if (Array.isArray(object)) {
        const nestedResult`,
		`      if ((this.layerTests = (this.layerTests ?? 0) + 1) > ${mostLayerTests}) {
        return;
      }
      const raw = array[i];
      const object = this.xref.fetchIfRef(raw);
      if (Array.isArray(object)) {
        const nestedResult`,
	],
	[
		`            groupIds.push(ocg.toString());
`,
		`            if ((this.layerTests = (this.layerTests ?? 0) + 1) > ${mostLayerTests}) {
              return null;
            }
            groupIds.push(ocg.toString());
`,
	],
	[
		`    if (maxImageSize !== -1 && w * h > maxImageSize) {
      const msg = "Image exceeded`,
		`    const pixelsBefore = this.pixels ?? 0;
    this.pixels = pixelsBefore + Math.abs(w * h);
    if (pixelsBefore > ${mostPixels} || (dict.get("IM", "ImageMask") && w * h > ${mostPixels})) {
      const msg = "Image exceeded`,
	],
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
	// Some formats are unpacked smaller than they are: here it is known.
	[
		`    this.width = width;
    this.height = height;
    this.interpolate = `,
		`    if (width * height > ${mostPixels}) {
      throw new FormatError("Too many pixels.");
    }
    this.width = width;
    this.height = height;
    this.interpolate = `,
	],
	[
		`    let preEvaluatedFont;
`,
		`    if ((task.fonts = (task.fonts ?? 0) + 1) > ${mostFonts}) {
      return errorFont();
    }
    let preEvaluatedFont;
`,
	],
	[
		`        const option = xref.fetchIfRef(options[i]);
        const isOptionArray`,
		`        if ((params.annotationGlobals.options = (params.annotationGlobals.options ?? 0) + 1) > ${mostOptions}) {
          break;
        }
        const option = xref.fetchIfRef(options[i]);
        const isOptionArray`,
	],
	// What comes out of one piece is all in the memory before anybody reads it.
	[
		`      } = new DecompressionStream(name);
      const writer = writable.getWriter();
      await writer.ready;
      writer.write(bytes).then(async () => {
        await writer.ready;
        await writer.close();
      }).catch(() => {});
`,
		`      } = new DecompressionStream(name);
      const writer = writable.getWriter();
      const writeAll = async () => {
        for (let i = 0; i < bytes.length; i += ${packedPiece}) {
          await writer.ready;
          await writer.write(bytes.subarray(i, i + ${packedPiece}));
        }
        await writer.close();
      };
      writeAll().catch(() => {});
`,
	],
	[
		`        totalLength += chunk.byteLength;
`,
		`        totalLength += chunk.byteLength;
        if (totalLength > ${longestUnpacked}) {
          chunks.length = 0;
          totalLength = 0;
          break;
        }
`,
	],
	[
		`    const buffer2 = new Uint8Array(size);
    buffer2.set(buffer);
    return this.buffer = buffer2;
`,
		`    if (size > ${longestUnpacked}) {
      throw new FormatError("Too long to be unpacked.");
    }
    const buffer2 = new Uint8Array(size);
    buffer2.set(buffer);
    return this.buffer = buffer2;
`,
	],
	// One after the other: a page can name the same stream a hundred thousand times.
	[
		`          promises.push(item.asyncGetBytes().then(bytes => {
            if (bytes) {
              content[i] = new Stream(bytes, 0, bytes.length, item.dict);
            }
          }));
        }
`,
		`          const bytes = await item.asyncGetBytes();
          if (bytes) {
            content[i] = new Stream(bytes, 0, bytes.length, item.dict);
            content.unpacked = (content.unpacked ?? 0) + bytes.length;
          }
          if (content.unpacked > ${longestUnpacked}) {
            content.length = i;
            break;
          }
        }
`,
	],
	// Whatever ends behind the bytes that are there is read from its beginning again, for each range that comes.
	[
		`  requestRange(begin, end) {
    return this.streamManager.requestRange(begin, end);
  }
`,
		`  requestRange(begin, end) {
    this.rangesInARow = begin === this.endOfRange ? this.rangesInARow * 2 : 1;
    const chunkSize = this.streamManager.chunkSize;
    this.endOfRange = (Math.ceil(end / chunkSize) + this.rangesInARow - 1) * chunkSize;
    return this.streamManager.requestRange(begin, this.endOfRange);
  }
`,
	],
	[
		`      for (const annotationRef of annots) {
        annotationPromises`,
		`      for (const annotationRef of annots.slice(0, ${mostAnnotations})) {
        annotationPromises`,
	],
	// The page shows no others: all else is in its picture.
	[
		`    const annotationsData = [],
      textContentPromises = [];
`,
		`    return annotations
      .filter(({ data, viewable }) => viewable && data.annotationType === AnnotationType.LINK)
      .map(({ data }) => data);
    const annotationsData = [],
      textContentPromises = [];
`,
	],
];
