import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'

const FOLDER = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
const folderOf = (name: string) => join(FOLDER, name, '/')

/** Opens a document in the very program that shows it to its signers. */
export const openAsSigners = (data: Uint8Array): Promise<PDFDocumentProxy> =>
  getDocument({
    // It keeps what it is given.
    data: new Uint8Array(data),
    isEvalSupported: false,
    verbosity: 0,
    fontExtraProperties: true,
    cMapUrl: folderOf('cmaps'),
    standardFontDataUrl: folderOf('standard_fonts'),
    wasmUrl: folderOf('wasm'),
    iccUrl: folderOf('iccs'),
  }).promise
