import type { FastifyReply } from 'fastify'
import { escapeHtml } from '@/lib/safety/escapeHtml'

interface OutsidePage {
  /** The service whose page this stands in for. */
  service: string
  title: string
  text: string
  /** Shown as a table under the text; the last row is the sum. */
  bill?: readonly (readonly [label: string, value: string])[]
  /** Buttons that change something: each posts to its address. The first is the main one. */
  actions?: readonly { label: string; address: string }[]
  links?: readonly { label: string; address: string }[]
}

/** A plain page of an outside service, which people are sent to and come back from. It runs no scripts. */
export function sendOutsidePage(reply: FastifyReply, page: OutsidePage) {
  const { service, title, text, bill = [], actions = [], links = [] } = page
  const rows = bill.map(([label, value]) => `<tr><td>${escapeHtml(label)}<td>${escapeHtml(value)}`)
  const submits = actions.map(
    ({ label, address }) => `<button formaction="${escapeHtml(address)}">${escapeHtml(label)}</button>`,
  )
  const buttons = links.map(
    ({ label, address }) => `<a href="${escapeHtml(address)}">${escapeHtml(label)}</a>`,
  )
  return reply
    .headers({
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      'Referrer-Policy': 'no-referrer',
      'Cache-Control': 'no-store',
    })
    .type('text/html; charset=utf-8').send(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>${STYLE}</style>
<main>
<small>${escapeHtml(service)} · stand-in on this machine</small>
<h1>${escapeHtml(title)}</h1>
<p>${escapeHtml(text)}</p>
${rows.length > 0 ? `<table>${rows.join('')}</table>` : ''}
${submits.length > 0 ? `<form method="post">${submits.join('')}</form>` : ''}
${buttons.join('\n')}
</main>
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
form { display: grid; gap: .5rem }
button { min-height: 2.75rem; border: 1px solid #8886; border-radius: .5rem; background: none; font: inherit; cursor: pointer }
button:first-child { border: 0; background: #2563eb; color: #fff; font-weight: 600 }
a { display: inline-block; margin: .5rem .5rem 0 0; padding: .6rem 1.1rem; border-radius: .5rem; background: #2563eb; color: #fff; text-decoration: none }
`
