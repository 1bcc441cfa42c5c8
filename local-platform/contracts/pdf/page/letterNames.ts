import fontkit, { type Font } from '@cantoo/fontkit'

type WithTable = Font & {
  'CFF ': {
    isCIDFont: boolean
    topDict: { CharStrings: unknown[] }
    getGlyphName(glyph: number): string | null
  }
}

export const UNKNOWN_LETTER = '.notdef'

const KEY = 55665
/** What stands before the letters: four bytes by chance, then the font's own settings. */
const CHANCE = 4
const BLOCK_HEAD = 6

/** The second half of such a font is ciphered, with a key that is the same for all. */
function decipher(data: Buffer): string {
  const isHex = /^[\da-f\s]{8}/i.test(data.toString('latin1', 0, 8))
  const bytes = isHex ? Buffer.from(data.toString('latin1').replace(/[^\da-f]/gi, ''), 'hex') : data
  let key = KEY
  const plain = bytes.map((byte) => {
    const [letter, next] = [byte ^ (key >> 8), ((byte + key) * 52845 + 22719) & 0xffff]
    key = next
    return letter
  })
  return Buffer.from(plain).toString('latin1', CHANCE)
}

/** The letters of a font that is a program: "/name 84 RD", and as many bytes. */
function readProgram(file: Buffer): string[] {
  const head = /eexec\s+/.exec(file.toString('latin1'))
  const start = head ? head.index + head[0].length : file.length
  const program = decipher(file.subarray(file[start] === 0x80 ? start + BLOCK_HEAD : start))
  const letter = /\s*(?:(?!end\b)[^\s/]+\s+)*\/(\S+)\s+(\d+)\s+\S+\s/y
  letter.lastIndex = program.indexOf('begin', program.indexOf('/CharStrings')) + 'begin'.length
  const names: string[] = []
  for (let found = letter.exec(program); found; found = letter.exec(program)) {
    names.push(found[1]!)
    letter.lastIndex += Number(found[2])
  }
  return names
}

/** The library reads a table of letters only within a font. */
function wrapTable(table: Buffer): Buffer {
  const head = Buffer.alloc(28)
  head.write('OTTO\0\x01', 'latin1')
  head.write('CFF ', 12, 'latin1')
  head.writeUInt32BE(head.length, 20)
  head.writeUInt32BE(table.length, 24)
  return Buffer.concat([head, table])
}

function tableOf(file: Buffer) {
  const isFont = file.toString('latin1', 0, 4) === 'OTTO'
  return (fontkit.create(isFont ? file : wrapTable(file.subarray(file.indexOf(1)))) as WithTable)['CFF ']
}

/** Whether a font is nothing but a table of letters that have names. In others, letters have numbers. */
export const isPlainTable = (file: Buffer): boolean => file[0] === 1 && !tableOf(file).isCIDFont

function readTable(file: Buffer): string[] {
  const table = tableOf(file)
  return table.topDict.CharStrings.map((_, glyph) => table.getGlyphName(glyph) ?? UNKNOWN_LETTER)
}

/** The names that a font has for its letters, in the order in which the signers' program keeps them. */
export function readLetterNames(file: Buffer): string[] {
  if (!file.includes('eexec')) return readTable(file)
  const names = readProgram(file)
  const isUnknown = (name: string) => name === UNKNOWN_LETTER
  return [UNKNOWN_LETTER, ...names.filter(isUnknown), ...names.filter((name) => !isUnknown(name))]
}
