import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { GlobalFonts } from '@napi-rs/canvas'
import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { fileOfLetter } from '../Typeface'

const FOLDER = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
const folderOf = (name: string) => join(FOLDER, name, '/')

export interface Sheet {
  canvas: { encodeSync(format: 'jpeg', quality: number): Buffer }
  context: CanvasRenderingContext2D
}

interface CanvasFactory {
  create(width: number, height: number): Sheet
}

/** Dashes without a length would make the canvas end the process. A browser goes on drawing. */
function forgiveDashes(context: CanvasRenderingContext2D) {
  const setLineDash = context.setLineDash.bind(context)
  context.setLineDash = (dashes) => {
    const lengths = Array.from(dashes)
    const isSound = lengths.every((length) => length >= 0 && length < Infinity) && lengths.some(Boolean)
    setLineDash(isSound ? lengths : [])
  }
}

/** Uses the platform's fonts where a document only names its own: this machine may have none. */
function writeInOwnFonts(context: CanvasRenderingContext2D) {
  function choose(letter: string) {
    const file = fileOfLetter(letter)
    if (!GlobalFonts.has(file)) GlobalFonts.registerFromPath(file, file)
    context.font = context.font.replace(/px .*/, `px "${file}"`)
  }
  const measure = context.measureText.bind(context)
  context.measureText = (letter) => {
    choose(letter)
    return measure(letter)
  }
  for (const way of ['fillText', 'strokeText'] as const) {
    const write = context[way].bind(context)
    context[way] = (letter, x, y) => {
      choose(letter)
      write(letter, x, y)
    }
  }
}

/** An empty sheet for the program to draw on. */
export const createSheet = ({ canvasFactory }: PDFDocumentProxy, width: number, height: number): Sheet =>
  (canvasFactory as CanvasFactory).create(width, height)

/** Opens a document in the very program that shows it to its signers. */
export async function openAsSigners(data: Uint8Array): Promise<PDFDocumentProxy> {
  const shown = await getDocument({
    // A copy, because the program keeps the array.
    data: new Uint8Array(data),
    isEvalSupported: false,
    verbosity: 0,
    fontExtraProperties: true,
    cMapUrl: folderOf('cmaps'),
    standardFontDataUrl: folderOf('standard_fonts'),
    wasmUrl: folderOf('wasm'),
    iccUrl: folderOf('iccs'),
  }).promise
  const factory = shown.canvasFactory as CanvasFactory
  const create = factory.create.bind(factory)
  factory.create = (width, height) => {
    const sheet = create(width, height)
    forgiveDashes(sheet.context)
    writeInOwnFonts(sheet.context)
    return sheet
  }
  return shown
}
