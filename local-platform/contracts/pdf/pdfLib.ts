/*
 * Hands on the PDF library from one place, as types and as values. The type imports vanish when
 * the code is compiled and load nothing; the single `createRequire` call loads the library, as
 * soon as this module is first imported.
 */
import { createRequire } from 'node:module'
import type * as library from '@cantoo/pdf-lib'

/**
 * The classes need a type of the same name here, because a constant taken out of an object gives
 * only a value.
 */
export type PDFArray = library.PDFArray
export type PDFContext = library.PDFContext
export type PDFDict = library.PDFDict
export type PDFDocument = library.PDFDocument
export type PDFPage = library.PDFPage
export type PDFRawStream = library.PDFRawStream
export type PDFRef = library.PDFRef
export type PDFStream = library.PDFStream
export type PDFString = library.PDFString
export type { Color, PDFFont, PDFImage } from '@cantoo/pdf-lib'

/**
 * Required, not imported: its hundreds of modules then load in a quarter of the time, and every job
 * reloads them.
 */
export const {
  AnnotationFlags,
  beginText,
  BlendMode,
  concatTransformationMatrix,
  decodePDFRawStream,
  degrees,
  drawObject,
  endText,
  LineCapStyle,
  PDFArray,
  PDFBool,
  PDFContentStream,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFPage,
  PDFRawStream,
  PDFRef,
  PDFStream,
  PDFString,
  popGraphicsState,
  pushGraphicsState,
  rgb,
  setFillingColor,
  setFontAndSize,
  setGraphicsState,
  setTextMatrix,
  showText,
  StandardFonts,
} = createRequire(import.meta.url)('@cantoo/pdf-lib') as typeof library
