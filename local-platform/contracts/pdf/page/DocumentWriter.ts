import { readFileSync } from 'node:fs'
import type { OptionalContentConfig } from 'pdfjs-dist/types/src/display/optional_content_config'
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { type PDFContext, PDFName, type PDFPage, type PDFRef } from '../pdfLib'
import { fileOfLetter } from '../Typeface'
import { DrawnLetterWriter, LetterWriter, type ShownFont, type ShownLetter, widthOf } from './LetterWriter'
import { LAST, DrawingWriter } from './DrawingWriter'
import { type CanvasFactory, type Fineness, PictureWriter, type ShownPicture } from './PictureWriter'

/** For each point of a page that becomes a picture: 200 to the inch print well. */
const DOTS_PER_POINT = 200 / 72

/** Where a line has dashes without a length, the canvas would end the process. A browser draws on. */
function forgiveDashes(factory: CanvasFactory) {
  const create = factory.create.bind(factory)
  factory.create = (width, height) => {
    const sheet = create(width, height)
    const setLineDash = sheet.context.setLineDash.bind(sheet.context)
    sheet.context.setLineDash = (dashes) => {
      const lengths = Array.from(dashes)
      const isSound = lengths.every((length) => length >= 0 && length < Infinity) && lengths.some(Boolean)
      setLineDash(isSound ? lengths : [])
    }
    return sheet
  }
}

/** Writes pages anew, as the signers' program has read them. They share their letters and pictures. */
export class DocumentWriter {
  readonly context: PDFContext
  readonly pictures: PictureWriter
  readonly #shown: PDFDocumentProxy
  readonly #layers: OptionalContentConfig
  readonly #fineness: Fineness
  readonly #letters = new Map<string, LetterWriter | DrawnLetterWriter>()

  constructor(
    context: PDFContext,
    shown: PDFDocumentProxy,
    layers: OptionalContentConfig,
    fineness: Fineness,
  ) {
    this.context = context
    this.#shown = shown
    this.#layers = layers
    this.#fineness = fineness
    this.pictures = new PictureWriter(context, shown, fineness)
    forgiveDashes(shown.canvasFactory as CanvasFactory)
  }

  isShown = (layer: unknown): boolean => this.#layers.isVisible(layer)

  async needPicture({ objs, commonObjs }: PDFPageProxy, id: string): Promise<ShownPicture> {
    const list = id.startsWith('g_') ? commonObjs : objs
    const picture = await new Promise<ShownPicture | null>((resolve) => list.get(id, resolve))
    if (!picture?.data) throw new Error('A picture cannot be read.')
    return picture
  }

  /** In place of a font may stand what was wrong with it. The signers' program leaves its words out. */
  needFont({ commonObjs }: PDFPageProxy, name: string): ShownFont {
    const font: ShownFont | string = commonObjs.get(name)
    const isKnown = typeof font === 'object' && !(font.missingFile && font.composite && !font.toUnicode?._map)
    if (!isKnown) throw new Error('A font cannot be read.')
    return font
  }

  /** What draws a letter: the code for it in a font of this document. */
  async letterOf(page: PDFPageProxy, font: ShownFont, letter: ShownLetter) {
    const { unicode, fontChar } = letter
    if (font.isType3Font) {
      const letters = this.#lettersOf(
        font.loadedName,
        () => new DrawnLetterWriter(this.context, font, new DrawingWriter(this, page, true)),
      )
      return { ref: letters.ref, ...(await letters.use(letter)) }
    }
    const file = font.data ? null : fileOfLetter(unicode)
    const letters = this.#lettersOf(
      file ?? font.loadedName,
      () => new LetterWriter(this.context, font.data ?? readFileSync(file!)),
    )
    return { ref: letters.ref, ...letters.use(file ? unicode : fontChar, unicode, widthOf(font, letter)) }
  }

  #lettersOf<Letters extends LetterWriter | DrawnLetterWriter>(name: string, make: () => Letters): Letters {
    const known = (this.#letters.get(name) as Letters | undefined) ?? make()
    this.#letters.set(name, known)
    return known
  }

  async write(number: number, page: PDFPage) {
    const shown = await this.#shown.getPage(number)
    const writer = new DrawingWriter(this, shown)
    const steps = await shown.getOperatorList()
    // The program gives up a page where it fails.
    const isWhole = steps.argsArray.some((args) => args?.[0]?.name === LAST)
    if (!isWhole) throw new Error(`Page ${number} cannot be drawn to its end.`)
    const drawing = await writer.write(steps)
    page.node.set(PDFName.of('MediaBox'), this.context.obj(shown.view))
    page.node.set(PDFName.of('Rotate'), this.context.obj(shown.rotate))
    page.node.set(PDFName.of('UserUnit'), this.context.obj(shown.userUnit))
    if (writer.odd) await this.#draw(shown, page)
    else this.#fill(page, drawing, writer.writeLists())
    shown.cleanup()
    return writer.odd
  }

  /** Once all pages are written. */
  end() {
    for (const letters of this.#letters.values()) letters.write()
  }

  /** The page as a picture, for all that programs may draw differently. */
  async #draw(shown: PDFPageProxy, page: PDFPage) {
    const [left = 0, bottom = 0, right = 0, top = 0] = shown.view
    const [width, height] = [right - left, top - bottom]
    const scale = Math.min(DOTS_PER_POINT, Math.sqrt(this.#fineness.mostDots / width / height))
    const viewport = shown.getViewport({ scale: scale / shown.userUnit, rotation: 0 })
    const size = { Width: Math.ceil(width * scale), Height: Math.ceil(height * scale) }
    const sheet = (this.#shown.canvasFactory as CanvasFactory).create(size.Width, size.Height)
    await shown.render({ canvas: null, canvasContext: sheet.context, viewport }).promise
    const lists = { XObject: { Page: this.pictures.writeCanvas(sheet, size) } }
    const drawing = `q\n${width} 0 0 ${height} ${left} ${bottom} cm\n/Page Do\nQ`
    this.#fill(page, drawing, this.context.register(this.context.obj(lists)))
  }

  /** Puts what was written into a page, in place of all that it had. */
  #fill({ node }: PDFPage, drawing: string, lists: PDFRef) {
    const { context } = this
    node.set(PDFName.of('Contents'), context.obj([context.register(context.flateStream(drawing))]))
    node.set(PDFName.of('Resources'), lists)
  }
}
