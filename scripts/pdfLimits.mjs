/**
 * The PDF library draws in the page's thread and rests between the steps of a page, but not within one. A few bytes can
 * make a step endless: letters that are drawings with letters, or a gradient of large triangles on each other.
 */
const mostInnerSteps = 200_000;
/** The picture of a gradient has 9 million at most. */
const mostGradientPixels = 50_000_000;
/** In pixels. Finer ones look like a line, and a browser draws millions of them. */
const smallestDash = 0.05;

/** For its part in the page. */
export const drawingLimits = [
	// Ten large pictures take a second.
	["const EXECUTION_STEPS = 10;", "const EXECUTION_STEPS = 1;"],
	// Only the page itself has something that goes on with it later.
	[
		`    let fnId, fnArgs;
    while (true) {
`,
		`    let fnId, fnArgs;
    if (continueCallback) {
      this.innerSteps = 0;
    }
    while (true) {
      if (!continueCallback && (this.innerSteps = (this.innerSteps ?? 0) + 1) > ${mostInnerSteps}) {
        return i;
      }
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
      if (lineDash.reduce((sum, length) => sum + length, 0) * scale < ${smallestDash} * lineDash.length) {
        this.ctx.setLineDash([]);
      }
    }
`,
	],
	[
		`    let j = rowSize * y + x1_ * 4;
`,
		`    if ((context.pixels = (context.pixels ?? 0) + x2_ - x1_ + 1) > ${mostGradientPixels}) {
      return;
    }
    let j = rowSize * y + x1_ * 4;
`,
	],
];

/** Parts of a page that are drawn again wherever they are named, also by each other. Maps have thousands of signs. */
const mostForms = 30_000;
/** Chapters within chapters. No message can hold them at any depth. */
const deepestOutline = 100;

/** For what the library does in its worker, which would fill the memory or never answer. */
export const workerLimits = [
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
];
