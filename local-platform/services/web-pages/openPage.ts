import type { IncomingHttpHeaders } from 'node:http'
import { get } from 'node:https'
import { pipeline, Readable } from 'node:stream'
import { createBrotliDecompress, createUnzip } from 'node:zlib'
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'
import type { Faults } from '../../ground/faults'
import { isPublicPageUrl, lookupPublic, UnsafeTarget } from './publicAddresses'

const MAX_REDIRECTS = 5
const LARGEST_PAGE_BYTES = 15 * 2 ** 20
const REDIRECTS = new Set([301, 302, 303, 307, 308])

/** Nothing of the viewer's request is passed on: no cookie, no address. */
const REQUEST_HEADERS = {
  'User-Agent': 'Mozilla/5.0 (compatible; HalvoStudio/1.0)',
  Accept: 'text/html,application/xhtml+xml,*/*;q=0.8',
  'Accept-Encoding': 'gzip, br',
}

/** A page's answer. The caller must read or destroy its body. */
export interface OpenedPage {
  url: URL
  status: number
  headers: IncomingHttpHeaders
  body: Readable
}

/**
 * Tests set their own page with the switch "webPage": `url`, `status`, `headers` in lower case,
 * `body`.
 */
function pageOfTest(faults: Faults, url: URL): OpenedPage | null {
  const page = faults.switched('webPage', (fault) => fault.url === url.href)
  if (!page) return null
  const headers = { 'content-type': 'text/html; charset=utf-8', ...recordOf(page.headers) }
  return {
    url,
    status: numberOf(page.status, 200),
    headers,
    body: Readable.from([Buffer.from(textOf(page.body))]),
  }
}

const askSite = (url: URL, signal: AbortSignal) =>
  new Promise<OpenedPage>((resolve, reject) => {
    get(url, { agent: false, lookup: lookupPublic, headers: REQUEST_HEADERS, signal }, (body) => {
      // Without a listener, aborting an unread body would end the process.
      body.on('error', reject)
      resolve({ url, status: body.statusCode ?? 502, headers: body.headers, body })
    }).on('error', reject)
  })

/**
 * Opens a public page and follows its redirects, each checked like the first address. A redirect to plain HTTP is
 * not followed: it is the answer, with its target as `url`.
 */
export async function openPage(faults: Faults, address: string, signal: AbortSignal): Promise<OpenedPage> {
  let url = parseUrl(address)
  for (let hops = 0; hops <= MAX_REDIRECTS; hops++) {
    if (!url || !isPublicPageUrl(url)) throw new UnsafeTarget()
    const page: OpenedPage = pageOfTest(faults, url) ?? (await askSite(url, signal))
    if (!REDIRECTS.has(page.status) || !page.headers.location) return page
    page.body.destroy()
    url = parseUrl(page.headers.location, url.href)
    if (url?.protocol === 'http:') return { ...page, url }
  }
  throw new Error('The page redirects too often.')
}

function unpacked({ headers, body }: OpenedPage): Readable {
  const encoding = headers['content-encoding']
  if (encoding !== 'gzip' && encoding !== 'deflate' && encoding !== 'br') return body
  return pipeline(body, encoding === 'br' ? createBrotliDecompress() : createUnzip(), () => {})
}

/** The whole content of a page; fails when it is too large once unpacked. `note` hears how much has arrived. */
export async function readPage(page: OpenedPage, note = (_bytes: number) => {}): Promise<Buffer> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of unpacked(page) as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes > LARGEST_PAGE_BYTES) throw new Error('The page is too large.')
    note(chunk.length)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}
