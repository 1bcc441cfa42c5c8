import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/** Scripts and styles are texts; pictures, fonts and sound come packed already. */
const TEXT_TYPES: Readonly<Record<string, string>> = {
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
}

/**
 * The best level for quick work. Higher ones take ten times as long and save only a few per cent.
 */
const QUALITY = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }
const WAYS = {
  br: (content: Buffer) => promisify<Buffer, object, Buffer>(brotliCompress)(content, QUALITY),
  gzip: (content: Buffer) => promisify<Buffer, Buffer>(gzip)(content),
}

type Way = keyof typeof WAYS

export interface PackedText {
  headers: Record<string, string>
  content: Buffer
}

/** The way that a browser understands; null for one that asks for none. */
function chooseWay(acceptEncoding = ''): Way | null {
  const accepted = acceptEncoding.split(',').map((name) => name.trim())
  return (['br', 'gzip'] as const).find((way) => accepted.includes(way)) ?? null
}

const headersOf = (way: Way) => ({ 'Content-Encoding': way, Vary: 'Accept-Encoding' })

/**
 * Packs the page that every address answers with. It only changes with a new build or other
 * settings, so each way is used once for everybody.
 */
export function openPagePacker() {
  let latest = { page: '', packed: new Map<Way, Promise<Buffer>>() }
  return async (page: string, acceptEncoding?: string): Promise<PackedText | null> => {
    const way = chooseWay(acceptEncoding)
    if (!way) return null
    if (latest.page !== page) latest = { page, packed: new Map() }
    const { packed } = latest
    const packing = packed.get(way) ?? WAYS[way](Buffer.from(page))
    packed.set(way, packing)
    return { headers: headersOf(way), content: await packing }
  }
}

/**
 * Compresses the texts of a build, each only once, so that a phone on a slow connection waits a
 * third of the time. Only for files whose names change with their content.
 */
export function openFilePacker() {
  const packed = new Map<string, Promise<Buffer>>()
  return async (file: string, acceptEncoding?: string): Promise<PackedText | null> => {
    const type = TEXT_TYPES[file.slice(file.lastIndexOf('.') + 1)]
    const way = chooseWay(acceptEncoding)
    if (!type || !way) return null
    const key = `${way} ${file}`
    const packing = packed.get(key) ?? readFile(file).then(WAYS[way])
    packed.set(key, packing)
    // A file that could not be read now may be there later.
    packing.catch(() => packed.delete(key))
    return { headers: { ...headersOf(way), 'Content-Type': type }, content: await packing }
  }
}
