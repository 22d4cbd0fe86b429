/** Of `location` itself or the window's: others may have members of that name, and private ones begin with "#". */
const assigned =
	/(^|[^\w$.#\u0080-\uffff])((?:(?:window|document|self)\s*\.\s*)?location)(?=\s*\.\s*(?:hash|href)\s*=(?![=>]))/g;

/**
 * Lets a script go to a part of its document by `location.hash = "part"`: browsers take the address of the sandboxed frame for
 * another's, and do nothing. The reader's own script there has the function that is put around `location`.
 */
export function redirectLocationAssignments(script: string): string {
	return script.replace(assigned, "$1lumestraLocation($2)");
}
