import type { FastifyReply } from 'fastify'
import { escapeHtml } from '@/lib/safety/escapeHtml'

interface OutsidePage {
  /** The service whose page this stands in for. */
  service: string
  title: string
  text: string
  links?: readonly { label: string; address: string }[]
}

/** A plain page of an outside service, which people are sent to and come back from. It runs no scripts. */
export function sendOutsidePage(reply: FastifyReply, { service, title, text, links = [] }: OutsidePage) {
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
a { display: inline-block; margin: .5rem .5rem 0 0; padding: .6rem 1.1rem; border-radius: .5rem; background: #2563eb; color: #fff; text-decoration: none }
`
