import { createRequire } from 'node:module'
import type * as library from '@cantoo/pdf-lib'

export type PDFArray = library.PDFArray
export type PDFDict = library.PDFDict
export type PDFDocument = library.PDFDocument
export type PDFPage = library.PDFPage
export type { Color, PDFFont, PDFImage } from '@cantoo/pdf-lib'

/** Required, not imported: its hundreds of modules then load in a quarter of the time, and every job loads them anew. */
export const {
  AnnotationFlags,
  BlendMode,
  concatTransformationMatrix,
  decodePDFRawStream,
  degrees,
  drawObject,
  LineCapStyle,
  PDFArray,
  PDFBool,
  PDFContentStream,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFNumber,
  PDFPage,
  PDFRawStream,
  PDFStream,
  popGraphicsState,
  pushGraphicsState,
  rgb,
  setGraphicsState,
  StandardFonts,
} = createRequire(import.meta.url)('@cantoo/pdf-lib') as typeof library
