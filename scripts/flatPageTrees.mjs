/**
 * To find a page, the PDF library reads every page that stands beside it or before it in the file's tree. Many files
 * have all their pages in one list, and then it would read them whole before the first page shows. The places in a list
 * of nothing but pages are their numbers.
 */
export const flatPageTrees = [
	// The page with a number.
	[
		`      for (let last = kids.length - 1; last >= 0; last--) {
        const lastKid = kids[last];
        nodesToVisit.push(lastKid);`,
		`      if (await isListOfPages(xref, kids, count)) {
        const kid = kids[pageIndex - currentPageIndex];
        const page = kid instanceof Ref ? await xref.fetchAsync(kid) : null;
        if (page instanceof Dict && !page.has("Kids")) {
          pageKidsCountCache.put(kid, 1);
          pageIndexCache.put(kid, pageIndex);
          return [page, kid];
        }
      }
      for (let last = kids.length - 1; last >= 0; last--) {
        const lastKid = kids[last];
        nodesToVisit.push(lastKid);`,
	],
	// The number of a page.
	[
		`        return parent.getAsync("Kids");
      }).then(function (kids) {
        if (!kids) {
          return null;
        }
`,
		`        const count = parent.getRaw("Count");
        return parent.getAsync("Kids").then((kids) => [kids, count]);
      }).then(async function (answer) {
        const [kids, count] = answer ?? [];
        if (!kids) {
          return null;
        }
        if (kidRef === pageRef && await isListOfPages(xref, kids, count)) {
          const place = kids.findIndex((kid) => kid instanceof Ref && isRefsEqual(kid, kidRef));
          if (place >= 0) {
            return [place, parentRef];
          }
        }
`,
	],
];

/**
 * A list that is as long as its count of pages may still hold branches, if one of them is empty. The first and the last
 * page are read when a file is opened, so that looking at them costs nothing.
 */
export const listTest = `
async function isListOfPages(xref, kids, count) {
  if (count !== kids.length) {
    return false;
  }
  const fetchKid = async (kid) => (kid instanceof Ref ? xref.fetchAsync(kid) : null);
  const ends = await Promise.all([kids[0], kids[kids.length - 1]].map(fetchKid)).catch(() => [null]);
  return ends.every((page) => page instanceof Dict && !page.has("Kids"));
}
`;
