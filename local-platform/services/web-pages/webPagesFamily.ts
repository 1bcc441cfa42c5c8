import { once } from 'node:events'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { networkOf } from '../../ground/effort'
import { MB } from '../../ground/http/bodyLimits'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { letOthersWork } from '../../ground/inPieces'
import { badRequest, forbidden, notSignedIn, Refusal } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { type Loading, loadWithin } from './limitLoading'
import { openPage, readPage } from './openPage'
import { failureDocument, PROXIED_HEADERS, proxiedDocument, proxiedType } from './proxiedDocument'
import { type ProxyPass, readProxyToken, signLinksToken, signProxyToken, siteOf } from './proxyTokens'
import { UnsafeTarget } from './publicAddresses'
import { shareLoads } from './shareLoads'

/** Both end before the page that asked gives up. */
const CHECK_TIMEOUT_MS = 6_000
const PAGE_TIMEOUT_MS = 30_000
/** Everybody in a room checks and loads a page in the same moment. */
const REQUESTS_A_MINUTE = 1_200

async function checkPage({ faults }: Platform, address: string) {
  const signal = AbortSignal.timeout(CHECK_TIMEOUT_MS)
  try {
    const { url, status, headers, body } = await openPage(faults, address, signal)
    body.destroy()
    return {
      status,
      finalUrl: url.href,
      contentType: headers['content-type'] ?? '',
      contentDisposition: headers['content-disposition'] ?? '',
      csp: textOf(headers['content-security-policy']),
      xFrameOptions: textOf(headers['x-frame-options']),
    }
  } catch (error) {
    if (error instanceof UnsafeTarget)
      throw badRequest('Use a public HTTPS webpage.', { code: 'unsafe_target' })
    return signal.aborted ? { code: 'timeout' } : { error: 'The site could not be reached.' }
  }
}

interface ShownPage {
  type: string
  content: Buffer
}

interface WantedPage {
  address: string
  holder: string
  isInteractive: boolean
}

async function loadPage(
  platform: Platform,
  { address, holder, isInteractive }: WantedPage,
  { signal, add }: Loading,
): Promise<ShownPage> {
  const page = await openPage(platform.faults, address, signal)
  if (page.status >= 300) {
    page.body.destroy()
    const retryAfterSeconds = numberOf(page.headers['retry-after']) || undefined
    // A 401 or 403 of the site must not read as a refusal of our token.
    throw new Refusal(page.status === 429 ? 429 : 502, 'The site refused the page.', { retryAfterSeconds })
  }
  const type = proxiedType(page.headers['content-type'])
  const content = await readPage(page, add)
  if (!/^text\/html/i.test(type)) return { type, content }
  await Promise.race([letOthersWork(), once(signal, 'abort')])
  signal.throwIfAborted()
  const linksToken = isInteractive ? signLinksToken(platform, holder, page.url) : null
  return { type, content: proxiedDocument(content, page.url, linksToken) }
}

function sendFailure(reply: FastifyReply, error: unknown) {
  const refusal = error instanceof Refusal ? error : null
  const status = refusal?.status ?? (error instanceof UnsafeTarget ? 400 : 502)
  const retryAfter = numberOf(refusal?.details.retryAfterSeconds) || null
  return reply.code(status).type('text/html; charset=utf-8').send(failureDocument(status, retryAfter))
}

/** Web pages on stage. Checks whether a page allows frames, and proxies those that don't. */
export const webPagesFamily: Family = {
  routes(api, platform) {
    const requests = new RateLimit(platform.clock.now, { allowed: REQUESTS_A_MINUTE, windowMs: 60_000 })
    const load = shareLoads(async ({ id, ip }, wanted: WantedPage) => {
      const loader = { ip, timeoutMs: PAGE_TIMEOUT_MS }
      const page = await loadWithin(loader, (loading) => loadPage(platform, wanted, loading))
      // A large page counts as several.
      requests.count(id, Math.floor(page.content.length / MB))
      return page
    })

    /** The address that is asked for, and for whom, once the caller is known, may ask for it and has been counted. */
    function admit(request: FastifyRequest) {
      const { url, pt } = recordOf(request.query)
      const caller = platform.callers.find(request)
      const pass: ProxyPass | null = caller ? { holder: caller.user.id } : readProxyToken(platform, pt)
      if (!pass || (pass.site !== undefined && pass.site !== siteOf(url))) throw notSignedIn()
      // Everybody in a room has the same token, so requests are also counted by network. One guest
      // can't use up the limit for all.
      const id = caller ? pass.holder : `${pass.holder} ${networkOf(request.ip)}`
      countTry(requests, id, 'Too many webpage requests.', 'rate_limited')
      return { address: textOf(url), holder: pass.holder, asker: { id, ip: request.ip } }
    }

    api.get('/proxy/token', (request) => ({
      token: signProxyToken(platform, { holder: platform.callers.need(request).user.id }),
    }))

    api.get('/proxy/check-embed', (request) => checkPage(platform, admit(request).address))

    api.get('/proxy/page', async (request, reply) => {
      void reply.headers(PROXIED_HEADERS)
      try {
        // In a window of its own, a stranger's page could ask for passwords under the platform's address.
        if (request.headers['sec-fetch-dest'] === 'document') throw forbidden()
        const { address, holder, asker } = admit(request)
        const isInteractive = recordOf(request.query).mode !== 'static'
        const { type, content } = await load(asker, { address, holder, isInteractive })
        return await reply.type(type).send(content)
      } catch (error) {
        return sendFailure(reply, error)
      }
    })
  },
}
