import sax from 'sax'
import { safeLink } from '@/lib/safety/safeLink'

interface MailText {
  lines: string[]
  links: { label: string; address: string }[]
}

/** In characters. A recap with all words of a long meeting has a third of this. */
const MAX_READ = 300_000
const MAX_LINKS = 100
const LONGEST_ADDRESS = 2_000
const UNSHOWN = new Set(['head', 'style', 'script', 'title', 'template'])
const WITHIN_A_LINE = new Set(['a', 'b', 'strong', 'i', 'em', 'u', 'span', 'small', 'code', 'font'])

/** The visible text and links of an HTML mail, without its styles and scripts. */
export function readMailHtml(html: string): MailText {
  const mail: MailText = { lines: [], links: [] }
  let [line, unshownDepth] = ['', 0]
  let link: MailText['links'][number] | null = null
  const endLine = () => {
    const words = line.replace(/[^\S\n]+/g, ' ').trim()
    if (words) mail.lines.push(words)
    line = ''
  }
  const parser = sax.parser(false, { lowercase: true })
  parser.onopentag = ({ name, attributes }) => {
    if (UNSHOWN.has(name)) unshownDepth += 1
    if (name === 'br') line += '\n'
    else if (!WITHIN_A_LINE.has(name)) endLine()
    const address = name === 'a' ? safeLink(attributes.href) : null
    if (address && address.length <= LONGEST_ADDRESS && mail.links.length < MAX_LINKS)
      link = { label: '', address }
  }
  parser.onclosetag = (name) => {
    if (UNSHOWN.has(name)) unshownDepth -= 1
    if (name === 'a' && link) {
      mail.links.push({ ...link, label: link.label.trim() || link.address })
      link = null
    }
    if (!WITHIN_A_LINE.has(name) && name !== 'br') endLine()
  }
  parser.ontext = (text) => {
    if (unshownDepth > 0) return
    if (link) link.label += text
    else line += text
  }
  // oxlint-disable-next-line unicorn/prefer-add-event-listener -- the parser is no event target
  parser.onerror = () => {
    // The parser goes on after errors in the HTML.
    ;(parser as { error: Error | null }).error = null
  }
  // The wrapper is needed because the parser treats everything after the first closed root element
  // as text.
  parser.write(`<mail>${html.slice(0, MAX_READ)}</mail>`).close()
  endLine()
  return mail
}
