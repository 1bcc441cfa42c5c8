import { createHash } from 'node:crypto'
import type { FastifyReply } from 'fastify'
import { escapeHtml } from '@/lib/safety/escapeHtml'

interface OutsidePage {
  /** The service whose page this stands in for. */
  service: string
  title: string
  text: string
  /** Shown as a table under the text; the last row is the sum. */
  bill?: readonly (readonly [label: string, value: string])[]
  /** Shown as a list under the text. */
  items?: readonly { title: string; detail: string }[]
  /** For a popup that has done its work: it posts this to the window that opened it, and closes. */
  lastWord?: Readonly<Record<string, string>>
  /** Buttons that change something: each posts to its address. The first is the main one. */
  actions?: readonly { label: string; address: string }[]
  links?: readonly { label: string; address: string }[]
}

const CLOSING_SCRIPT = `if (opener) { opener.postMessage(JSON.parse(document.body.dataset.lastWord), '*'); close() }`
const CLOSING_SCRIPT_HASH = createHash('sha256').update(CLOSING_SCRIPT).digest('base64')

/** A plain page of an outside service, which people are sent to and come back from. Its one script closes a popup. */
export function sendOutsidePage(reply: FastifyReply, page: OutsidePage) {
  const { service, title, text, bill = [], items = [], lastWord, actions = [], links = [] } = page
  const rows = bill.map(([label, value]) => `<tr><td>${escapeHtml(label)}<td>${escapeHtml(value)}`)
  const listed = items.map(
    (item) => `<li>${escapeHtml(item.title)}<br><small>${escapeHtml(item.detail)}</small>`,
  )
  const submits = actions.map(
    ({ label, address }) => `<button formaction="${escapeHtml(address)}">${escapeHtml(label)}</button>`,
  )
  const buttons = links.map(
    ({ label, address }) => `<a href="${escapeHtml(address)}">${escapeHtml(label)}</a>`,
  )
  return reply
    .headers({
      'Content-Security-Policy': `default-src 'none'; style-src 'unsafe-inline'; script-src 'sha256-${CLOSING_SCRIPT_HASH}'; form-action 'self'; frame-ancestors 'none'`,
      'Referrer-Policy': 'no-referrer',
      'Cache-Control': 'no-store',
    })
    .type('text/html; charset=utf-8').send(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>${STYLE}</style>
<body data-last-word="${escapeHtml(JSON.stringify(lastWord ?? null))}">
<main>
<small>${escapeHtml(service)} · stand-in on this machine</small>
<h1>${escapeHtml(title)}</h1>
<p>${escapeHtml(text)}</p>
${rows.length > 0 ? `<table>${rows.join('')}</table>` : ''}
${listed.length > 0 ? `<ul>${listed.join('')}</ul>` : ''}
${submits.length > 0 ? `<form method="post">${submits.join('')}</form>` : ''}
${buttons.join('\n')}
</main>
${lastWord ? `<script>${CLOSING_SCRIPT}</script>` : ''}
</html>`)
}

const STYLE = `
:root { color-scheme: light dark }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; font: 16px/1.5 system-ui, sans-serif }
main { max-width: 26rem; padding: 2rem }
small { opacity: .7 }
h1 { margin: .5rem 0; font-size: 1.5rem; line-height: 1.2 }
table { width: 100%; margin: 1.25rem 0; border-collapse: collapse; font-variant-numeric: tabular-nums }
td { padding: .4rem 0; overflow-wrap: anywhere }
td + td { padding-left: 1rem; text-align: right; white-space: nowrap }
tr:last-child td { padding-top: .7rem; border-top: 1px solid #8885; font-weight: 600 }
ul { padding: 0; list-style: none }
li { padding: .6rem 0; border-top: 1px solid #8885; overflow-wrap: anywhere }
form { display: grid; gap: .5rem }
button { min-height: 2.75rem; border: 1px solid #8886; border-radius: .5rem; background: none; font: inherit; cursor: pointer }
button:first-child { border: 0; background: #2563eb; color: #fff; font-weight: 600 }
a { display: inline-block; margin: .5rem .5rem 0 0; padding: .6rem 1.1rem; border-radius: .5rem; background: #2563eb; color: #fff; text-decoration: none }
`
