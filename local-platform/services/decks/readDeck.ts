import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { findElements, readXml, type XmlElement } from './readXml'
import { readZip, type Zip } from './readZip'

/** What a slide says, without its looks. */
export interface Slide {
  title: string
  lines: readonly string[]
  /** What only the speaker sees. */
  notes: string
}

const READERS: Readonly<Record<string, (path: string) => Promise<Slide[]>>> = {
  '.pptx': (path) => readZip(path, readPptx),
  '.key': (path) => readZip(path, countKeynoteSlides),
  '.ppt': async (path) => readPpt(await readFile(path)),
}

const MAX_SLIDES = 2000

/**
 * The slides of a presentation, in order. Throws or returns an empty list if the file isn't one.
 */
export async function readDeck(name: string, path: string): Promise<Slide[]> {
  return withinLimit((await READERS[extname(name).toLowerCase()]?.(path)) ?? [])
}

function withinLimit<Item>(slides: Item[]): Item[] {
  if (slides.length > MAX_SLIDES) throw new Error('The presentation has too many slides.')
  return slides
}

async function readPptx(zip: Zip): Promise<Slide[]> {
  const read = async (name: string) => readXml(await zip.read(`ppt/${name}`))
  const files = readRelations(await read('_rels/presentation.xml.rels'))
  const slides: Slide[] = []
  for (const { attributes } of withinLimit(findElements(await read('presentation.xml'), 'p:sldId'))) {
    const name = files.get(attributes['r:id'] ?? '') ?? ''
    const slide = await read(`slides/${name}`)
    // A hidden slide is for its author alone.
    if (isNo(findElements(slide, 'p:sld')[0]?.attributes.show)) continue
    const related = [...readRelations(await read(`slides/_rels/${name}.rels`)).values()]
    const notes = related.find((file) => file.startsWith('notesSlide'))
    const spoken = notes ? readShapes(await read(`notesSlides/${notes}`)).lines.join('\n') : ''
    slides.push({ ...readShapes(slide), notes: spoken })
  }
  return slides
}

const isYes = (value = '') => ['1', 'true'].includes(value)
const isNo = (value = '') => ['0', 'false'].includes(value)

/** Relation id → file name, as the files inside an office document name each other. */
const readRelations = (document: XmlElement) =>
  new Map(
    findElements(document, 'Relationship').map(({ attributes: { Id = '', Target = '' } }) => [
      Id,
      Target.split('/').at(-1) ?? '',
    ]),
  )

/** Numbers, dates and footers are the same on every slide. */
const FURNITURE = ['sldNum', 'dt', 'ftr', 'hdr', 'sldImg']
const TITLES = ['title', 'ctrTitle']

/** The shapes that the author has not hidden, neither by themselves nor with their group. */
const findShown = (parent: XmlElement): XmlElement[] =>
  findElements(parent, 'p:sp', 'p:graphicFrame', 'p:grpSp')
    .filter((shape) => !isYes(findElements(shape, 'p:cNvPr')[0]?.attributes.hidden))
    .flatMap((shape) => (shape.name === 'p:grpSp' ? findShown(shape) : [shape]))

function readShapes(slide: XmlElement): Pick<Slide, 'title' | 'lines'> {
  const roleOf = (shape: XmlElement) => findElements(shape, 'p:ph')[0]?.attributes.type ?? ''
  const said = findShown(slide).filter((shape) => !FURNITURE.includes(roleOf(shape)))
  const title = said.find((shape) => TITLES.includes(roleOf(shape)))
  return {
    title: title ? readParagraphs(title).join(' ') : '',
    lines: said.filter((shape) => shape !== title).flatMap(readParagraphs),
  }
}

function readParagraphs(shape: XmlElement): string[] {
  const wordsOf = ({ name, text }: XmlElement) => (name === 'a:br' ? ' ' : text)
  return findElements(shape, 'a:p')
    .map((paragraph) => findElements(paragraph, 'a:t', 'a:br').map(wordsOf).join('').trim())
    .filter(Boolean)
}

/** Its texts lie in a format of its own, so each slide is only counted. */
async function countKeynoteSlides({ names }: Zip): Promise<Slide[]> {
  const slides = names.filter((name) => /^Index\/Slide(?:-\d+)*\.iwa$/.test(name))
  return slides.map((_, index) => ({ title: `Slide ${index + 1}`, lines: [], notes: '' }))
}

const OFFICE_97 = Buffer.from('d0cf11e0a1b11ae1', 'hex')
/** A mark in the outline of a PowerPoint file. The texts of one slide follow it. */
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
