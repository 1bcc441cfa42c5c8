import sax from 'sax'

const DEEPEST = 200

export interface XmlElement {
  name: string
  attributes: Readonly<Record<string, string>>
  children: XmlElement[]
  /** The text that stands directly in it. */
  text: string
}

/** A document as a tree; an empty one for no text. Fails at the first thing that is no proper XML. */
export function readXml(xml: string): XmlElement {
  const root: XmlElement = { name: '', attributes: {}, children: [], text: '' }
  const open = [root]
  const parser = sax.parser(true)
  parser.onopentag = ({ name, attributes }) => {
    const element = { name, attributes: attributes as XmlElement['attributes'], children: [], text: '' }
    open.at(-1)?.children.push(element)
    if (open.push(element) > DEEPEST) throw new Error('The document is nested too deeply.')
  }
  parser.onclosetag = () => void open.pop()
  parser.ontext = (text) => {
    const element = open.at(-1)
    if (element) element.text += text
  }
  // oxlint-disable-next-line unicorn/prefer-add-event-listener -- the parser is no event target
  parser.onerror = (error) => {
    throw error
  }
  parser.write(xml).close()
  return root
}

/** The outermost elements of these names below an element, in the order of the document. */
export const findElements = ({ children }: XmlElement, ...names: string[]): XmlElement[] =>
  children.flatMap((child) => (names.includes(child.name) ? [child] : findElements(child, ...names)))
