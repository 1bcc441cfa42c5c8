/*
 * Builds a PDF by hand: each slide's text is broken into lines, sized to fit and turned into
 * drawing commands, and the numbered objects are then joined with a table of their positions.
 * Objects refer to each other by number, and the number is the place in the list, so adding or
 * moving one changes the references. The file stays a string with one character per byte until the
 * end, which lets string lengths serve as byte positions.
 */
import type { Slide } from './readDeck'

const WIDTH = 960
const HEIGHT = 540
const MARGIN = 64
const TITLE_SIZE = 40
/** From large to just readable. The first one at which all lines fit is used. */
const TEXT_SIZES = [24, 18, 14, 11, 8]

/** A PDF with one plain page for each slide. */
export function writePdf(slides: readonly Pick<Slide, 'title' | 'lines'>[]): Buffer {
  // Each slide takes two objects, the page and its content. With six font objects the first page
  // is 9 and its content 10, the second page 11.
  const pageIds = slides.map((_, index) => FIRST_PAGE + index * 2)
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${slides.length} /Kids [${pageIds.map((id) => `${id} 0 R`).join(' ')}] >>`,
    ...FONTS,
    ...slides.flatMap((slide, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${WIDTH} ${HEIGHT}] /Contents ${FIRST_PAGE + index * 2 + 1} 0 R ` +
        '/Resources << /Font << /Bold 3 0 R /Plain 4 0 R /World 5 0 R >> >> >>',
      streamOf(drawSlide(slide)),
    ]),
  ]
  return joinObjects(objects)
}

/**
 * Every PDF reader has fonts for Latin letters. For other scripts, a table says which character
 * each code means.
 */
const FONTS = [
  '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>',
  '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  '<< /Type /Font /Subtype /Type0 /BaseFont /SansWorld /Encoding /Identity-H /DescendantFonts [6 0 R] /ToUnicode 8 0 R >>',
  '<< /Type /Font /Subtype /CIDFontType2 /BaseFont /SansWorld /FontDescriptor 7 0 R /DW 600 /W [11904 65535 1000] ' +
    '/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>',
  '<< /Type /FontDescriptor /FontName /SansWorld /Flags 32 /FontBBox [0 -250 1000 900] /ItalicAngle 0 /Ascent 900 /Descent -250 /CapHeight 700 /StemV 80 >>',
  streamOf(`/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CMapName /SansWorld def /CMapType 2 def
1 begincodespacerange <0000> <FFFF> endcodespacerange
1 beginbfrange <0000> <FFFF> <0000> endbfrange
endcmap end end`),
]
const FIRST_PAGE = 3 + FONTS.length

function streamOf(content: string): string {
  return `<< /Length ${Buffer.byteLength(content, 'latin1')} >>\nstream\n${content}\nendstream`
}

function joinObjects(objects: readonly string[]): Buffer {
  // The second line tells programs that this file is binary.
  let file = '%PDF-1.7\n%\u00e2\u00e3\u00cf\u00d3\n'
  const places = objects.map((object, index) => {
    const at = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    // Readers jump to an entry by its number, so each must be exactly 20 bytes long, including the
    // space before the line break.
    return `${String(at).padStart(10, '0')} 00000 n \n`
  })
  const count = objects.length + 1
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`
  return Buffer.from(
    `${file}${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
    'latin1',
  )
}

function drawSlide({ title, lines }: Pick<Slide, 'title' | 'lines'>): string {
  const head = wrap(title, TITLE_SIZE).slice(0, 3)
  const top = HEIGHT - MARGIN - TITLE_SIZE * 0.8
  const room = HEIGHT - 2 * MARGIN - head.length * TITLE_SIZE * 1.2
  // Under a title of one line, 364 points are left. At size 24 a line takes 33.6, so ten lines
  // fit; eleven need 369.6 and get size 18.
  const fits = (size: number) => lines.flatMap((line) => wrap(line, size)).length * size * 1.4 <= room
  const size = TEXT_SIZES.find(fits) ?? 8
  // Cuts lines only if even size 8 was too large: in 364 points, 32 lines of 11.2 remain.
  const body = lines.flatMap((line) => wrap(line, size)).slice(0, Math.floor(room / (size * 1.4)))
  const bodyTop = top - head.length * TITLE_SIZE * 1.2 + (head.length > 0 ? 0 : TITLE_SIZE * 0.4)
  return [
    ...head.map((line, index) => drawLine(line, 'Bold', TITLE_SIZE, top - index * TITLE_SIZE * 1.2)),
    ...body.map((line, index) => drawLine(line, 'Plain', size, bodyTop - index * size * 1.4)),
  ].join('\n')
}

function drawLine(line: string, font: 'Bold' | 'Plain', size: number, y: number): string {
  const latin = toWinAnsi(line)
  // One letter outside the Latin table moves the whole line to the other font, even a title. That
  // font reads two bytes per code, high byte first, hence the swap: "Я" becomes 042f.
  const [name, codes] = latin ? [font, latin] : ['World', Buffer.from(line, 'utf16le').swap16()]
  return `BT /${name} ${size} Tf ${MARGIN} ${y.toFixed(1)} Td <${codes.toString('hex')}> Tj ET`
}

/** Breaks a line between words, and a word that is too long anywhere. */
function wrap(text: string, size: number): string[] {
  const widest = WIDTH - 2 * MARGIN
  const lines: string[] = []
  let line = ''
  for (const word of text.split(/(?<=\s)|(?<=\p{Script=Han})/u)) {
    // A word that fits is added whole, a wider one letter by letter. Words keep their trailing
    // space, which is trimmed where a line ends.
    for (const part of widthOf(word, size) > widest ? word : [word]) {
      if (line && widthOf(line + part, size) > widest) {
        lines.push(line.trimEnd())
        line = ''
      }
      line += part
    }
  }
  return line.trim() ? [...lines, line.trimEnd()] : lines
}

/** A rough width, which is enough for breaking lines. */
const widthOf = (text: string, size: number) =>
  Array.from(text, emsOf).reduce((width, ems) => width + ems, 0) * size

function emsOf(letter: string): number {
  // These are the codes from 11904 on, to which the font's `/W` entry gives the full width of
  // 1000.
  if (letter > '\u2e7f') return 1
  return /[A-Z@%mw]/.test(letter) ? 0.78 : 0.52
}

/** The characters with the codes 128 to 159. All other codes are the same as in Unicode. */
const SPECIAL_CODES = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ'

function toWinAnsi(text: string): Buffer | null {
  const codes = Array.from(text, (letter) => {
    const code = letter.codePointAt(0) ?? 0
    if (code < 0x80 || (code >= 0xa0 && code <= 0xff)) return code
    // The position in the string yields the code: "…" is at 5, so it becomes 0x85. The unused
    // codes must keep their places in the string.
    const special = SPECIAL_CODES.indexOf(letter)
    return special < 0 ? null : 0x80 + special
  })
  return codes.includes(null) ? null : Buffer.from(codes as number[])
}
