/**
 * Sorts the operators of a PDF page's content stream into tables that are filled once, when the
 * module loads. `takes` pairs each word of a string with the same operand kinds, and `STEPS`
 * gathers the pairs, so that looking up a word gives its operands in the order in which they stand
 * before it. `WORDS` and `THINGS` are built from earlier tables and have to come after them.
 */
export type Operand = 'number' | 'text' | 'list' | 'Font' | 'XObject' | 'ExtGState' | 'ColorSpace' | 'Shading'

const numbers = (count: number): Operand[] => Array.from({ length: count }, () => 'number')

/**
 * Words of one call share one array: changing the operands of `rg` in place would change those of
 * `RG` too.
 */
const takes = (operands: Operand[], words: string): [string, Operand[]][] =>
  words.split(' ').map((word) => [word, operands])

/** All steps that stay, and what they take. Every program knows them, and draws the same. */
export const STEPS = new Map([
  ...takes([], 'q Q h n S s f F f* B B* b b* W W* BT ET T* EMC'),
  ...takes(numbers(1), 'w J j M g G Tc Tw Tz TL Tr Ts'),
  ...takes(numbers(2), 'm l Td TD d0'),
  ...takes(numbers(3), 'rg RG'),
  ...takes(numbers(4), 're v y k K'),
  ...takes(numbers(6), 'cm c Tm d1'),
  ...takes(['list', 'number'], 'd'),
  ...takes(['Font', 'number'], 'Tf'),
  ...takes(['text'], "Tj '"),
  ...takes(['number', 'number', 'text'], '"'),
  ...takes(['list'], 'TJ'),
  ...takes(['XObject'], 'Do'),
  ...takes(['ExtGState'], 'gs'),
  ...takes(['ColorSpace'], 'cs CS'),
  ...takes(['Shading'], 'sh'),
])
/**
 * Not in `STEPS`, because the number of their operands depends on the colour space in force.
 */
export const COLOURS = new Set(['sc', 'SC', 'scn', 'SCN'])
export const PLAIN_COLOURS = new Set(['g', 'G', 'rg', 'RG', 'k', 'K', 'cs', 'CS'])
export const WORDS = new Set([
  ...STEPS.keys(),
  ...COLOURS,
  'BMC',
  'BDC',
  'BI',
  'MP',
  'DP',
  'BX',
  'EX',
  'ri',
  'i',
])
export const TEXTS = new Set(['Tj', 'TJ', "'", '"'])
export const GLYPH_SIZES = new Set(['d0', 'd1'])
export const KNOWN_COLOURS = new Set(['DeviceGray', 'DeviceRGB', 'DeviceCMYK', 'Pattern'])

/** Steps that end a path and draw it. */
export const PATHS = new Set(['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*'])
/** Steps that draw something else. */
export const THINGS = new Set([...TEXTS, 'Do', 'sh'])
