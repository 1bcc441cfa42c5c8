import { OPS, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** Marks the end of a page's drawing. */
export const LAST = 'Last'

const PICTURES = [OPS.paintImageXObject, OPS.paintImageMaskXObject, OPS.paintImageXObjectRepeat]

/** A font as the signers' program has read it. */
interface ReadFont {
  missingFile: boolean
  /** Whether its letters have numbers of several bytes. */
  composite?: boolean
  toUnicode?: { _map?: unknown }
}

/** For a broken font, the program keeps a description of the error in its place. */
const isReadable = (font: ReadFont | string) =>
  typeof font === 'object' && !(font.missingFile && font.composite && !font.toUnicode?._map)

/**
 * The steps by which the program has drawn a page. If it were asked for them again, it would invert
 * the colors of some pictures.
 */
const stepsOf = ({ _intentStates }: PDFPageProxy) =>
  [..._intentStates.values()][0].operatorList as { fnArray: number[]; argsArray: unknown[] }

/**
 * Fails if the program could not draw all of a page. It leaves out silently what it can't read, and
 * nobody would notice that in a contract.
 */
export async function needWholePage(page: PDFPageProxy) {
  const { fnArray, argsArray } = stepsOf(page)
  const { objs, commonObjs, pageNumber } = page
  const steps = fnArray.map((step, index) => ({ step, args: argsArray[index] as unknown[] | null }))
  const isWhole = steps.some(({ args }) => (args?.[0] as { name?: unknown } | null)?.name === LAST)
  if (!isWhole) throw new Error(`Page ${pageNumber} cannot be drawn to its end.`)
  for (const { step, args } of steps) {
    const id = args?.[0]
    if (typeof id !== 'string') continue
    if (step === OPS.setFont && !isReadable(commonObjs.get(id)))
      throw new Error(`A font of page ${pageNumber} cannot be read.`)
    if (!PICTURES.includes(step)) continue
    const list = id.startsWith('g_') ? commonObjs : objs
    const picture = await new Promise((resolve) => list.get(id, resolve))
    if (!picture) throw new Error(`A picture of page ${pageNumber} cannot be read.`)
  }
}
