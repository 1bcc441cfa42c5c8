import { cutText } from '@protocol/fields'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { escapeHtml } from '@/lib/safety/escapeHtml'
import type { Message } from './outbox'

type Row = readonly [label: string, value: string]

export interface Letter extends Pick<
  Message,
  'to' | 'fromName' | 'fromEmail' | 'replyTo' | 'attachments' | 'files'
> {
  subject: string
  /** Above the text; the subject when there is none. */
  heading?: string
  /** Paragraphs in plain text; their line breaks are kept. */
  lines: readonly string[]
  /** Shown in a box under the text: what, when, who. */
  facts?: readonly Row[]
  /** What was bought, and for how much. */
  bill?: readonly Row[]
  /** The first is the button. */
  links?: readonly { label: string; address: string }[]
  smallPrint?: string
}

const LONGEST_LINE = 1_000
const LONGEST_TEXT = 50_000
const MAX_LINES = 500

const withBreaks = (text: string) => escapeHtml(text).replace(/\r?\n/g, '<br>')

/** Like `cutText`, but fast enough for hundreds of very long texts. */
const shorten = (text: string, longest: number) => text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')

/**
 * Limits all lines together to the length of one. They are measured as HTML, where a quotation mark
 * needs six characters.
 */
function fittedLines(lines: readonly string[]): string[] {
  let left = LONGEST_TEXT
  return lines.slice(0, MAX_LINES).map((whole) => {
    const line = shorten(whole, LONGEST_TEXT)
    const written = withBreaks(line).length
    const shown = written > left ? shorten(line, Math.floor((left * line.length) / written)) : line
    left = Math.max(0, left - written)
    return shown
  })
}

const fittedRow = ([label, value]: Row): Row => [
  cutText(label, LONGEST_LINE),
  cutText(value, LONGEST_LINE * 5),
]

/**
 * Shortens everything. Hosts can type very long texts, even a name of a megabyte, and hundreds of
 * people may get the mail at once.
 */
const fitted = ({
  subject,
  heading,
  fromName,
  lines,
  facts = [],
  bill = [],
  links = [],
  ...others
}: Letter): Letter => ({
  ...others,
  subject: cutText(subject, LONGEST_LINE),
  heading: heading && cutText(heading, LONGEST_LINE),
  fromName: fromName && cutText(fromName, LONGEST_LINE),
  lines: fittedLines(lines),
  facts: facts.map(fittedRow),
  bill: bill.map(fittedRow),
  links: links.map(({ label, address }) => ({ label: cutText(label, LONGEST_LINE), address })),
})

/** A mail in plain text and in HTML; names and notes of strangers stay text in both. */
export function letter(whole: Letter): Message {
  const content = fitted(whole)
  const {
    to,
    subject,
    fromName,
    fromEmail,
    replyTo,
    attachments,
    files,
    lines,
    facts = [],
    bill = [],
    links = [],
    smallPrint,
  } = content
  const text = [
    ...lines,
    [...facts, ...bill].map(([label, value]) => `${label}: ${value}`).join('\n'),
    ...links.map(({ label, address }) => `${label}:\n${address}`),
    smallPrint,
  ]
  return {
    channel: 'email',
    to,
    subject: subject.replace(/\s+/g, ' '),
    fromName,
    fromEmail,
    replyTo,
    attachments,
    files,
    text: text.filter(Boolean).join('\n\n'),
    html: htmlOf(content),
  }
}

/** Mail programs know no style sheets: each element carries its own style. */
const STYLES = {
  page: 'max-width:560px;margin:0 auto;font:16px/1.55 Inter,system-ui,sans-serif;color:#0f172a;overflow-wrap:anywhere',
  sender: 'margin:0 0 16px;font-size:14px;font-weight:600;color:#6a1fbf',
  card: 'padding:28px;border:1px solid #e2e8f0;border-top:4px solid #6a1fbf;border-radius:12px;background:#fff',
  heading: 'margin:0 0 16px;font-size:24px;line-height:1.25;letter-spacing:-.02em',
  line: 'margin:0 0 14px;color:#334155',
  facts: 'width:100%;margin:20px 0;padding:12px 16px;border-radius:8px;background:#f6f3fc;font-size:14px',
  label: 'width:56px;padding:4px 12px 4px 0;vertical-align:top;color:#64748b;white-space:nowrap',
  value: 'padding:4px 0;font-weight:600',
  item: 'padding:4px 12px 4px 0;vertical-align:top;color:#64748b',
  amount: 'padding:4px 0;vertical-align:top;text-align:right;font-weight:600;white-space:nowrap',
  button:
    'display:inline-block;padding:12px 24px;border-radius:8px;background:#6a1fbf;color:#fff;font-weight:600;text-decoration:none',
  link: 'color:#6a1fbf',
  smallPrint: 'margin:16px 0 0;font-size:13px;color:#64748b',
}

const styled = (tag: string, style: keyof typeof STYLES, html: string) =>
  html && `<${tag} style="${STYLES[style]}">${html}</${tag}>`

const tableOf = (rows: readonly Row[], label: keyof typeof STYLES, value: keyof typeof STYLES) => {
  const lines = rows.map(
    ([name, content]) =>
      `<tr>${styled('td', label, escapeHtml(name))}${styled('td', value, escapeHtml(content))}</tr>`,
  )
  return styled('table', 'facts', lines.join(''))
}

function htmlOf({
  subject,
  heading = subject,
  fromName,
  lines,
  facts = [],
  bill = [],
  links = [],
  smallPrint = '',
}: Letter) {
  const anchors = links.map(
    ({ label, address }, index) =>
      `<p style="margin:16px 0 0"><a href="${escapeHtml(address)}" style="${index === 0 ? STYLES.button : STYLES.link}">${escapeHtml(label)}</a></p>`,
  )
  const card = [
    styled('h1', 'heading', escapeHtml(heading)),
    ...lines.map((line) => styled('p', 'line', withBreaks(line))),
    tableOf(facts, 'label', 'value'),
    tableOf(bill, 'item', 'amount'),
    ...anchors,
  ]
  const page = [
    styled('p', 'sender', escapeHtml(fromName || PRODUCT_NAME)),
    styled('div', 'card', card.join('\n')),
    styled('p', 'smallPrint', withBreaks(smallPrint)),
  ]
  return styled('div', 'page', page.join('\n'))
}
