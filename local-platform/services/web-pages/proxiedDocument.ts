import { escapeHtml } from '@/lib/safety/escapeHtml'

/** With this policy, a proxied page never shares the platform's origin, wherever it is opened. */
export const PROXIED_HEADERS = {
  'Content-Security-Policy': 'sandbox allow-scripts allow-forms allow-popups',
  'X-Content-Type-Options': 'nosniff',
  // The page's address holds the proxy token.
  'Referrer-Policy': 'no-referrer',
  'Cache-Control': 'no-store',
}

const SHOWN_TYPE =
  /^(?:text\/(?:html|plain|xml)|(?:image|audio|video)\/[\w.+-]+|application\/(?:pdf|json|xml|xhtml\+xml))\s*(?:;[^,]*)?$/i

/**
 * The content type for a site's file. The sandbox only applies to documents, so a foreign script or
 * style sheet would have the platform's origin. Everything except documents and media is sent as
 * plain text.
 */
export function proxiedType(type = 'text/html'): string {
  if (SHOWN_TYPE.test(type)) return type
  return /^text\/html/i.test(type) ? 'text/html' : 'text/plain; charset=utf-8'
}

/** Keeps links within the site inside the proxy, since the site refuses frames. Other links open a window. */
const followLinks = (linksToken: string) => `<script>addEventListener('click', (event) => {
  const link = event.target.closest && event.target.closest('a[href]')
  if (!link || event.defaultPrevented || link.protocol !== 'https:') return
  if (link.host !== new URL(document.baseURI).host) return void (link.target = '_blank')
  event.preventDefault()
  const next = new URL(location.href)
  if (link.getAttribute('href').startsWith('#')) next.hash = link.hash
  else {
    next.searchParams.set('url', link.href)
    next.searchParams.set('pt', '${linksToken}')
  }
  location.assign(next)
})</script>`

/** The site's own policy speaks of "self", which the proxied page no longer is. */
const POLICY_TAG = /<meta\s[^<>]{0,200}http-equiv\s*=\s*["']?content-security-policy[^<>]*>/gi
const BASE_ADDRESS = /<base\s[^<>]{0,200}href\s*=\s*["']([^"'<>]*)["']/i
/** The byte order mark and the doctype, which must stay at the start. */
const PROLOGUE = /^(?:\xEF\xBB\xBF)?(?:[^]{0,2000}?<!doctype[^>]{0,200}>)?/i

/**
 * The HTML of a site's page as the proxy sends it. Other files are still loaded from the site.
 * People can follow its links only with a `linksToken`.
 */
export function proxiedDocument(content: Buffer, url: URL, linksToken: string | null): Buffer {
  // Each byte becomes one character, so that the page keeps its encoding.
  const html = content.toString('latin1').replaceAll(POLICY_TAG, '')
  const ownBase = BASE_ADDRESS.exec(html)?.[1] ?? ''
  const base = URL.canParse(ownBase, url.href) ? new URL(ownBase, url) : url
  const additions = `<base href="${escapeHtml(base.href)}">${linksToken ? followLinks(linksToken) : ''}`
  return Buffer.from(
    html.replace(PROLOGUE, (prologue) => prologue + additions),
    'latin1',
  )
}

/** An empty page that tells the stage why the site can't be shown. */
export function failureDocument(status: number, retryAfter: number | null): string {
  const message = JSON.stringify({ type: 'halvo-web-proxy-error', status, retryAfter })
  return `<!doctype html><title>${status}</title><script>parent.postMessage(${message}, '*')</script>`
}
