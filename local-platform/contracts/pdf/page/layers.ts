import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  PDFRef,
} from '../pdfLib'

const nameOf = (text: string) => PDFName.of(text)

function entriesOf(dict: unknown, key: string): PDFObject[] {
  const list = dict instanceof PDFDict ? dict.lookup(nameOf(key)) : null
  return list instanceof PDFArray ? list.asArray() : []
}

/** Which part of a drawing is on a hidden layer. */
export type IsHidden = (layer: PDFObject | undefined) => boolean

/** By its policy, a bundle of layers is seen when any of them is, or all, or when some or all are hidden. */
function isBundleHidden(bundle: PDFDict, context: PDFContext, isHidden: IsHidden): boolean {
  const layers = bundle.get(nameOf('OCGs'))
  const list = context.lookup(layers)
  const states = (list instanceof PDFArray ? list.asArray() : layers ? [layers] : []).map(isHidden)
  if (states.length === 0) return false
  const policy = bundle.lookup(nameOf('P'))
  if (policy === nameOf('AllOn')) return states.includes(true)
  if (policy === nameOf('AnyOff')) return !states.includes(true)
  return policy === nameOf('AllOff') ? states.includes(false) : !states.includes(false)
}

/**
 * Tells what a document hides when it is opened. It goes: later, on paper or in another program, it could be shown above
 * the same signatures.
 */
export function readLayers({ catalog, context }: PDFDocument): IsHidden {
  const layers = catalog.lookup(nameOf('OCProperties'))
  const config = layers instanceof PDFDict ? layers.lookup(nameOf('D')) : null
  const areAllOff = config instanceof PDFDict && config.lookup(nameOf('BaseState')) === nameOf('OFF')
  const hidden = new Set(areAllOff ? entriesOf(layers, 'OCGs') : [])
  for (const layer of entriesOf(config, 'ON')) hidden.delete(layer)
  for (const layer of entriesOf(config, 'OFF')) hidden.add(layer)
  return function isHidden(layer) {
    if (layer instanceof PDFRef && hidden.has(layer)) return true
    const part = layer && context.lookup(layer)
    const isBundle = part instanceof PDFDict && part.lookup(nameOf('Type')) === nameOf('OCMD')
    return isBundle && isBundleHidden(part, context, isHidden)
  }
}
