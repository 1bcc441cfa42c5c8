import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { type PDFContext, PDFName, PDFString } from '../pdfLib'

/** The usual lists of codes for Chinese, Japanese and Korean letters. */
export const CMAPS = join(
  dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json')),
  'cmaps/',
)

/** Which letters a text's codes mean, as the signers' program has read it. */
export interface CodeList {
  /** For codes of one byte, of two and so on: the first and the last of each range, one after the other. */
  codespaceRanges: number[][]
  /** The letter's number by the code. Some lists say it in bytes. */
  _map: (number | string)[]
  vertical: boolean
}

const BLOCK = 256

export const hexOf = (number: number, length: number) => number.toString(16).padStart(length, '0')

export const systemOf = () => ({
  Registry: PDFString.of('Adobe'),
  Ordering: PDFString.of('Identity'),
  Supplement: 0,
})

/** Says what each code of a font means. */
export const writeCodes = (
  context: PDFContext,
  meanings: string,
  { spaces = ['<00> <ff>'], direction = 0 } = {},
) =>
  context.register(
    context.flateStream(
      `/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> def
/CMapName /Codes def /CMapType 1 def /WMode ${direction} def
${spaces.map((space) => `1 begincodespacerange ${space} endcodespacerange`).join('\n')}
${meanings}
endcmap CMapName currentdict /CMap defineresource pop end end`,
      { Type: 'CMap', CMapName: 'Codes', CIDSystemInfo: systemOf(), WMode: direction },
    ),
  )

/** Writes such a list anew: some programs do without what a list takes from another one, or says in bytes. */
export function writeCodeList(context: PDFContext, { codespaceRanges, _map: letters, vertical }: CodeList) {
  const codes = Object.keys(letters).map(Number)
  // The program keeps no list where each code is the letter's number.
  if (codes.length === 0) return PDFName.of(vertical ? 'Identity-V' : 'Identity-H')
  const spaces = codespaceRanges.flatMap((ends, index) =>
    ends.flatMap((first, at) => (at % 2 === 0 ? { first, last: ends[at + 1]!, digits: index * 2 + 2 } : [])),
  )
  const numberOf = (code: number) => {
    const letter = letters[code]!
    return typeof letter === 'number' ? letter : Buffer.from(letter, 'latin1').readUIntBE(0, letter.length)
  }
  const runs: { first: number; last: number; letter: number }[] = []
  for (const code of codes) {
    const [run, letter] = [runs.at(-1), numberOf(code)]
    const goesOn = run?.last === code - 1 && letter === run.letter + code - run.first && code % BLOCK !== 0
    if (goesOn) run.last = code
    else runs.push({ first: code, last: code, letter })
  }
  const write = ({ first, last }: { first: number; last: number }, digits: number) =>
    `<${hexOf(first, digits)}> <${hexOf(last, digits)}>`
  const meanings = runs.flatMap((run) => {
    const space = spaces.find(({ first, last }) => run.first >= first && run.first <= last)
    return space ? `1 begincidrange ${write(run, space.digits)} ${run.letter} endcidrange` : []
  })
  return writeCodes(context, meanings.join('\n'), {
    spaces: spaces.map((space) => write(space, space.digits)),
    direction: vertical ? 1 : 0,
  })
}
