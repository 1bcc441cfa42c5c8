import { createRequire } from 'node:module'
import type * as library from '@cantoo/pdf-lib'

export type PDFArray = library.PDFArray
export type PDFDict = library.PDFDict
export type PDFDocument = library.PDFDocument
export type { Color, PDFFont, PDFImage, PDFPage } from '@cantoo/pdf-lib'

/** Required, not imported: its hundreds of modules then load in a quarter of the time, and every job loads them anew. */
export const {
  AnnotationFlags,
  BlendMode,
  clip,
  concatTransformationMatrix,
  decodePDFRawStream,
  degrees,
  drawObject,
  endPath,
  LineCapStyle,
  PDFArray,
  PDFBool,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFNumber,
  PDFRawStream,
  PDFStream,
  popGraphicsState,
  pushGraphicsState,
  rectangle,
  rgb,
  setGraphicsState,
  StandardFonts,
} = createRequire(import.meta.url)('@cantoo/pdf-lib') as typeof library
