import { deflateSync } from 'node:zlib'
import { ImageKind, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { type PDFContext, PDFHexString, PDFName, PDFRawStream, PDFRef } from '../pdfLib'
import { Odd } from './Odd'

/** A picture as the signers' program has read it. */
export interface ShownPicture {
  width: number
  height: number
  /** Absent for one that only says where its colour goes. */
  kind?: number
  data: Uint8Array | Uint8ClampedArray
  /** Whether its dots are to be mixed where they don't fit those of a screen. */
  interpolate: boolean
  /** The part of the document that it was read from, such as "12R". */
  ref?: string | null
}

interface Size {
  Width: number
  Height: number
  Interpolate?: true
}

/** How much room pictures may take. */
export interface Fineness {
  /** Of photos, and of whole pages. */
  mostDots: number
  jpegQuality: number
}

interface Canvas {
  canvas: { encodeSync(format: 'jpeg', quality: number): Buffer }
  context: CanvasRenderingContext2D
}

const WHITE = 255
/** As a list of two colours: of plain black and white, the signers' program leaves out the last dots. */
const BLACK_AND_WHITE = ['Indexed', 'DeviceGray', 1, PDFHexString.of('00ff')]

export interface CanvasFactory {
  create(width: number, height: number): Canvas
}

/** Ways of packing that lose what nobody sees. */
const PHOTOS = ['DCTDecode', 'JPXDecode']
/** Each dot is written as the difference to the one before it, which packs better. */
const DIFFERENCES = 1

function packRows(dots: Uint8Array, rowLength: number, parts: number): Buffer {
  const rows = Buffer.alloc((dots.length / rowLength) * (rowLength + 1))
  for (let from = 0, to = 0; from < dots.length; from += rowLength) {
    rows[to++] = DIFFERENCES
    for (let at = from; at < from + rowLength; at++)
      rows[to++] = dots[at]! - (at < from + parts ? 0 : dots[at - parts]!)
  }
  return deflateSync(rows)
}

/** Writes pictures dot by dot, as they were read: what they had been packed in, each program could unpack in its own way. */
export class PictureWriter {
  readonly #context: PDFContext
  readonly #shown: PDFDocumentProxy
  readonly #fineness: Fineness
  readonly #known = new Map<string, PDFRef>()

  constructor(context: PDFContext, shown: PDFDocumentProxy, fineness: Fineness) {
    this.#context = context
    this.#shown = shown
    this.#fineness = fineness
  }

  write(picture: ShownPicture): PDFRef {
    const key = picture.ref && `${picture.ref} ${picture.interpolate}`
    const known = key && this.#known.get(key)
    if (known) return known
    const written = this.#write(picture)
    if (key) this.#known.set(key, written)
    return written
  }

  #write({ width, height, kind, data, ref, interpolate }: ShownPicture): PDFRef {
    const size: Size = { Width: width, Height: height, ...(interpolate && { Interpolate: true }) }
    const dots = width * height
    const isSized = (length: number) => {
      if (data.length < length) throw new Odd('A picture is not whole.')
    }
    if (kind === undefined || kind === ImageKind.GRAYSCALE_1BPP) {
      const length = Math.ceil(width / 8) * height
      isSized(length)
      const colours = kind ? { ColorSpace: BLACK_AND_WHITE } : { ImageMask: true }
      return this.#register(
        { ...size, ...colours, BitsPerComponent: 1, Filter: 'FlateDecode' },
        deflateSync(data.subarray(0, length)),
      )
    }
    const parts = kind === ImageKind.RGBA_32BPP ? 4 : 3
    isSized(dots * parts)
    const colours = Buffer.alloc(dots * 3)
    const cover = Buffer.alloc(parts === 4 ? dots : 0)
    for (let dot = 0, from = 0, to = 0; dot < dots; dot++, from += parts, to += 3) {
      if (parts === 4) cover[dot] = data[from + 3]!
      // Some programs let the colour of a dot that isn't seen flow into those beside it.
      const isSeen = parts === 3 || cover[dot]! > 0
      colours[to] = isSeen ? data[from]! : WHITE
      colours[to + 1] = isSeen ? data[from + 1]! : WHITE
      colours[to + 2] = isSeen ? data[from + 2]! : WHITE
    }
    const isCovered = cover.every((share) => share === 255)
    const SMask = isCovered ? undefined : this.#pack(size, cover, 1)
    return this.#isPhoto(ref) ? this.#press(size, colours, SMask) : this.#pack(size, colours, 3, SMask)
  }

  /** A canvas of the signers' program, as a JPEG. */
  writeCanvas({ canvas }: Canvas, size: Size, SMask?: PDFRef): PDFRef {
    const jpeg = canvas.encodeSync('jpeg', this.#fineness.jpegQuality)
    const look = { ...size, ColorSpace: 'DeviceRGB', BitsPerComponent: 8, Filter: 'DCTDecode' }
    return this.#register({ ...look, SMask }, jpeg)
  }

  #isPhoto(ref?: string | null): boolean {
    const [number = 0, generation = 0] = (ref ?? '').split('R').map(Number)
    const source = this.#context.lookup(PDFRef.of(number, generation))
    const filter = source instanceof PDFRawStream ? String(source.dict.lookup(PDFName.of('Filter'))) : ''
    return PHOTOS.some((way) => filter.includes(way))
  }

  #press(size: Size, colours: Buffer, SMask?: PDFRef): PDFRef {
    const { Width, Height } = size
    const factory = this.#shown.canvasFactory as CanvasFactory
    const sheet = factory.create(Width, Height)
    const image = sheet.context.createImageData(Width, Height)
    const { data } = image
    for (let from = 0, to = 0; to < data.length; from += 3, to += 4) {
      data[to] = colours[from]!
      data[to + 1] = colours[from + 1]!
      data[to + 2] = colours[from + 2]!
      data[to + 3] = 255
    }
    sheet.context.putImageData(image, 0, 0)
    const scale = Math.sqrt(this.#fineness.mostDots / (Width * Height))
    if (scale >= 1) return this.writeCanvas(sheet, size, SMask)
    const coarse = { ...size, Width: Math.ceil(Width * scale), Height: Math.ceil(Height * scale) }
    const smaller = factory.create(coarse.Width, coarse.Height)
    smaller.context.drawImage(sheet.canvas as never, 0, 0, coarse.Width, coarse.Height)
    return this.writeCanvas(smaller, coarse, SMask)
  }

  #pack(size: Size, dots: Buffer, parts: 1 | 3, SMask?: PDFRef): PDFRef {
    const look = {
      ...size,
      ColorSpace: parts === 1 ? 'DeviceGray' : 'DeviceRGB',
      BitsPerComponent: 8,
      Filter: 'FlateDecode',
      DecodeParms: { Predictor: 10 + DIFFERENCES, Colors: parts, Columns: size.Width },
    }
    return this.#register({ ...look, SMask }, packRows(dots, size.Width * parts, parts))
  }

  #register(look: object, data: Buffer): PDFRef {
    const dict = this.#context.obj({ Type: 'XObject', Subtype: 'Image', ...look } as never)
    return this.#context.register(PDFRawStream.of(dict as never, data))
  }
}
