import { readdirSync, readFileSync } from 'node:fs'
import { parseSync } from 'vite'
import { expect, it } from 'vitest'

/**
 * Pieces of text to repeat. With some patterns, each of them makes the search start again and read
 * everything after it.
 */
const PIECES = [
  ' |\n|.|,|;|:|!|?|-|_|/|\\|@|#|&|%|*|=|+|~|"|\'|`|(|[|{|<|“|1|a|A|\u0001|\u0301',
  'a |a, |a\n|\n | - |a@|a.|1.|1 |1,|$1 | and| the| a b|<a |<!--|?a|&a=|?dt',
  '{{a|[a](|**a|“a|"a |http://a|www.a | (Copy)|```a',
].flatMap((pieces) => pieces.split('|'))
const ENDS = ['\n!', 'a', '@']

/**
 * Limits in processor time: for a text that is read once, and for one that is read again at each
 * character.
 */
const ONE_READING_MS = 0.5
const MAX_MS = 100

/** These patterns never get a long text from a stranger. */
const LEFT_OUT = [
  // Tests, and what tests and samples are made of.
  /\.test\.|\/(?:hostile|sample|testing|testMailbox)/,
  // Requests to the assistants are cut before.
  /\/(?:assistant|wendro)\//,
  // Here people only use what they have typed or opened themselves.
  /^src\/(?:console|dashboard|platform-admin|entry|lib\/(?:dialogs|language|lazy|settings))\//,
  /\/(?:cardTexts|describeDeliveryError|loadVendorEffect|qrCode|recapMail)\./,
  // Addresses and numbers whose length is checked before.
  /\/(?:copyManagerOperations|emailAddress|formats|hostActions|isValidContractEmail|leads)\./,
  /\/(?:countUpNumbers|paymentMethods|validateLeadForm)\./,
]

interface Pattern {
  place: string
  pattern: RegExp
}

function patternsIn(file: string): Pattern[] {
  const source = readFileSync(file, 'utf8')
  const found: Pattern[] = []
  const visit = (node: unknown) => {
    if (typeof node !== 'object' || node === null) return
    const { regex, start } = node as { regex?: { pattern: string; flags: string }; start?: number }
    if (regex) {
      const line = source.slice(0, start).split('\n').length
      found.push({ place: `${file}:${line}`, pattern: new RegExp(regex.pattern, regex.flags) })
    }
    Object.values(node).forEach(visit)
  }
  visit(parseSync(file, source).program)
  return found
}

/** The fastest of several runs counts, because the machine may be busy. */
function takesLonger(mostMs: number, { pattern }: Pattern, text: string): boolean {
  return [1, 2, 3, 4].every(() => {
    const before = process.cpuUsage()
    text.replace(pattern, '')
    return process.cpuUsage(before).user / 1_000 > mostMs
  })
}

/**
 * Finds a text that makes a pattern slow. Short texts are tried first, because with long ones the
 * worst patterns would need years.
 */
function findWorstPiece(pattern: Pattern): string | undefined {
  const isSlow = (piece: string, length: number, mostMs: number) =>
    ENDS.some((end) => takesLonger(mostMs, pattern, `a${end}${piece.repeat(length / piece.length)}${end}`))
  return PIECES.find(
    (piece) =>
      isSlow(piece, 30, MAX_MS) ||
      (isSlow(piece, 2_000, ONE_READING_MS) &&
        (isSlow(piece, 2_000, MAX_MS) || isSlow(piece, 20_000, MAX_MS))),
  )
}

it("no pattern takes a time that grows with the square of a text's length", { timeout: 300_000 }, () => {
  const files = ['src', 'protocol', 'local-platform'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => `${folder}/${file}`),
  )
  const patterns = files
    .filter((file) => /\.tsx?$/.test(file) && !LEFT_OUT.some((one) => one.test(file)))
    .flatMap(patternsIn)
  expect(patterns.length).toBeGreaterThan(500)
  const slow = patterns.flatMap((one) => {
    const piece = findWorstPiece(one)
    return piece ? [`${one.place} ${String(one.pattern)} with many ${JSON.stringify(piece)}`] : []
  })
  expect(slow, `\n${slow.join('\n')}\n`).toEqual([])
})
