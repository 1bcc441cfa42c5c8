import { Fragment, type ReactNode } from 'react'
import { safeLink } from '@/lib/safety/safeLink'

/** It ends before signs that turn the reading direction: with them, an address reads like that of another site. */
const LINK = /\b(?:https?:\/\/|www\.)[^\s<>"\u202a-\u202e\u2066-\u2069]+/gi
const PUNCTUATION = /[.,;:!?'’”…\]}]/

const countOf = (text: string, sign: string) => text.split(sign).length - 1

/** The link without the sentence's punctuation. A pair of brackets inside the link stays. */
function withoutTrail(match: string): string {
  let unopened = countOf(match, ')') - countOf(match, '(')
  let end = match.length
  while (PUNCTUATION.test(match.charAt(end - 1)) || (match[end - 1] === ')' && unopened-- > 0)) end -= 1
  return match.slice(0, end)
}

/** A text with its web addresses as links that open in a new window. */
export function linkifyText(
  value: string | number | null | undefined,
  keyPrefix = 'text',
  linkClassName = 'focus-ring rounded-xs font-medium underline underline-offset-2',
): ReactNode[] | null {
  const text = String(value ?? '')
  if (!text) return null
  const pieces: ReactNode[] = []
  const addText = (words: string, key: string) => {
    if (words) pieces.push(<Fragment key={`${keyPrefix}-${key}`}>{words}</Fragment>)
  }
  let cursor = 0
  for (const { 0: match, index } of text.matchAll(LINK)) {
    const label = withoutTrail(match)
    const href = safeLink(/^www\./i.test(label) ? `https://${label}` : label)
    addText(text.slice(cursor, index), `plain-${cursor}`)
    if (!href) addText(label, `plain-link-${index}`)
    else
      pieces.push(
        <a
          key={`${keyPrefix}-link-${index}`}
          href={href}
          // Also keeps out such a sign in front of it.
          dir="ltr"
          target="_blank"
          rel="noreferrer noopener"
          className={linkClassName}
        >
          {label}
        </a>,
      )
    addText(match.slice(label.length), `trail-${index}`)
    cursor = index + match.length
  }
  addText(text.slice(cursor), `plain-${cursor}`)
  return pieces
}
