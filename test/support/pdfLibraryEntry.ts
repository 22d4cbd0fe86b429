/*
 * Makes `createPdfLibrary` a global, so scripts in the page need no import.
 */
import { createPdfLibrary } from "../../src/pdf/library/createPdfLibrary.ts";

Object.assign(window, { createPdfLibrary });
