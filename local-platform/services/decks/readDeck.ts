import { open, readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { openZip, type Zip } from './readZip'

/** What a slide says, without its looks. */
export interface Slide {
  title: string
  lines: readonly string[]
  /** What only the speaker sees. */
  notes: string
}

const READERS: Readonly<Record<string, (path: string) => Promise<Slide[]>>> = {
  '.pptx': (path) => inZip(path, readPptx),
  '.key': (path) => inZip(path, countKeynoteSlides),
  '.ppt': async (path) => readPpt(await readFile(path)),
}

export const isDeck = (name: string) => extname(name).toLowerCase() in READERS

/** The slides of a presentation in their order; none when the file is no presentation. */
export async function readDeck(name: string, path: string): Promise<Slide[]> {
  try {
    return (await READERS[extname(name).toLowerCase()]?.(path)) ?? []
  } catch {
    // Broken inside: to the person it is as good as none.
    return []
  }
}

async function inZip(path: string, read: (zip: Zip) => Promise<Slide[]>): Promise<Slide[]> {
  const file = await open(path)
  try {
    const zip = await openZip(file)
    return zip ? await read(zip) : []
  } finally {
    await file.close()
  }
}

async function readPptx(zip: Zip): Promise<Slide[]> {
  const targets = readRelations(await zip.read('ppt/_rels/presentation.xml.rels'))
  const presentation = await zip.read('ppt/presentation.xml')
  const slides: Slide[] = []
  for (const [, id = ''] of presentation.matchAll(/<p:sldId\b[^>]*\br:id="([^"]+)"/g)) {
    const name = targets.get(id)?.split('/').at(-1) ?? ''
    const notes = [...readRelations(await zip.read(`ppt/slides/_rels/${name}.rels`)).values()]
      .find((target) => target.includes('notesSlide'))
      ?.split('/')
      .at(-1)
    const { title, lines } = readShapes(await zip.read(`ppt/slides/${name}`))
    const spoken = notes ? readShapes(await zip.read(`ppt/notesSlides/${notes}`)).lines.join('\n') : ''
    slides.push({ title, lines, notes: spoken })
  }
  return slides
}

/** Relation id → target, as the parts of an office file name each other. */
function readRelations(xml: string): Map<string, string> {
  const relations = [...xml.matchAll(/<Relationship\b[^>]*>/g)].map(([tag]) => tag)
  const attribute = (tag: string, name: string) => new RegExp(`\\b${name}="([^"]*)"`).exec(tag)?.[1] ?? ''
  return new Map(relations.map((tag) => [attribute(tag, 'Id'), attribute(tag, 'Target')]))
}

/** Numbers, dates and footers stand on every slide and say nothing about this one. */
const FURNITURE = /<p:ph\b[^>]*\btype="(?:sldNum|dt|ftr|hdr|sldImg)"/
const TITLE = /<p:ph\b[^>]*\btype="(?:title|ctrTitle)"/

function readShapes(xml: string): Pick<Slide, 'title' | 'lines'> {
  const shapes = [...xml.matchAll(/<(p:sp|p:graphicFrame)\b[\s\S]*?<\/\1>/g)].map(([shape]) => shape)
  const said = shapes.filter((shape) => !FURNITURE.test(shape))
  const title = said.find((shape) => TITLE.test(shape))
  return {
    title: title ? readParagraphs(title).join(' ') : '',
    lines: said.filter((shape) => shape !== title).flatMap(readParagraphs),
  }
}

function readParagraphs(xml: string): string[] {
  return [...xml.matchAll(/<a:p\b[\s\S]*?<\/a:p>/g)]
    .map(([paragraph]) =>
      [...paragraph.matchAll(/<a:t\b[^>]*>([^<]*)<\/a:t>|<a:br\b/g)]
        .map(([, text]) => decode(text ?? ' '))
        .join(''),
    )
    .map((line) => line.trim())
    .filter(Boolean)
}

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

const decode = (text: string) =>
  text.replace(/&(?:#(x?)([0-9a-f]+)|(\w+));/gi, (whole, hex: string, code: string, name: string) =>
    code ? String.fromCodePoint(Number.parseInt(code, hex ? 16 : 10)) : (ENTITIES[name] ?? whole),
  )

/** Its texts lie in a format of its own, so each slide is only counted. */
async function countKeynoteSlides({ names }: Zip): Promise<Slide[]> {
  const slides = names.filter((name) => /^Index\/Slide(?:-\d+)*\.iwa$/.test(name))
  return slides.map((_, index) => ({ title: `Slide ${index + 1}`, lines: [], notes: '' }))
}

const OFFICE_97 = Buffer.from('d0cf11e0a1b11ae1', 'hex')
/** The outline: for each slide a mark, followed by its texts. */
const OUTLINE = Buffer.from('0f00f00f', 'hex')
const SLIDE_MARK = 0x03f3
const TITLE_KINDS = [0, 6]
const TEXT_KIND = 0x0f9f
const WIDE_TEXT = 0x0fa0
const NARROW_TEXT = 0x0fa8

function readPpt(bytes: Buffer): Slide[] {
  const outlineAt = bytes.indexOf(OUTLINE)
  if (!bytes.subarray(0, 8).equals(OFFICE_97) || outlineAt < 0) return []
  const end = Math.min(bytes.length, outlineAt + 8 + bytes.readUInt32LE(outlineAt + 4))
  const slides: { title: string; lines: string[]; notes: string }[] = []
  let isTitle = false
  for (let at = outlineAt + 8; at + 8 <= end;) {
    const kind = bytes.readUInt16LE(at + 2)
    const content = bytes.subarray(at + 8, at + 8 + bytes.readUInt32LE(at + 4))
    const slide = slides.at(-1)
    if (kind === SLIDE_MARK) slides.push({ title: '', lines: [], notes: '' })
    else if (kind === TEXT_KIND) isTitle = TITLE_KINDS.includes(content.readUInt32LE(0))
    else if (slide && (kind === WIDE_TEXT || kind === NARROW_TEXT)) {
      const lines = content
        .toString(kind === WIDE_TEXT ? 'utf16le' : 'latin1')
        .split(/[\r\v]/)
        .map((line) => line.trim())
        .filter(Boolean)
      if (isTitle && !slide.title) slide.title = lines.join(' ')
      else slide.lines.push(...lines)
    }
    at += 8 + content.length
  }
  return slides
}
