import { escapeHtml } from './escapeHtml'
import type { Message } from './outbox'

interface Letter {
  to: string
  subject: string
  /** Paragraphs in plain text. */
  lines: readonly string[]
  links?: readonly { label: string; address: string }[]
}

/** A mail in plain text and in HTML; names and notes of strangers stay text in both. */
export function letter({ to, subject, lines, links = [] }: Letter): Message {
  const text = [...lines, ...links.map(({ label, address }) => `${label}:\n${address}`)].join('\n\n')
  const html = [
    ...lines.map((line) => `<p>${escapeHtml(line)}</p>`),
    ...links.map(({ label, address }) => `<p><a href="${escapeHtml(address)}">${escapeHtml(label)}</a></p>`),
  ].join('\n')
  return { channel: 'email', to, subject, text, html }
}
