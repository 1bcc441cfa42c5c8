import { type AnyRecord, recordOf } from '@protocol/fields'
import { requestReply, type Reply } from '@/lib/api/requestJson'
import { text } from '@/lib/language/text'
import { getAuthToken } from '@/lib/session/tokenStore'
import { realNow, withRealDeadline } from '@/lib/time/realTime'
import { embedVerdict, type EmbedVerdict, TOO_SLOW_TEXT, UNVERIFIED_TEXT } from './embedVerdict'
import { frameChainOrigins, framingNeedsProxy } from './framingPolicy'
import { type RoomProxyToken, WEB_CHECK_TIMEOUT_MS } from './proxyAccess'

/** How long to wait after "too many requests" when the server does not say. */
export const USUAL_RETRY_MS = 15_000

export interface EmbedCheckRequest {
  url: string
  isPreview: boolean
  roomToken: RoomProxyToken
}

/** Whether and how a page can be shown. */
export interface EmbedCheckResult {
  error: EmbedVerdict | null
  canRetry: boolean
  strategy: 'direct' | 'proxy'
  /** The server has confirmed that the page can be framed this way. */
  verified: boolean
  /** When to check again. If there is no error, the frame stays until then. */
  retryAt?: number
}

/** The result without a check: the page is framed directly. */
export const UNCHECKED: EmbedCheckResult = {
  error: null,
  canRetry: true,
  strategy: 'direct',
  verified: false,
}

class NoProxyToken extends Error {}

const failure = (message: string): EmbedCheckResult => ({ ...UNCHECKED, error: { message } })
const genericFailure = (isPreview: boolean) =>
  failure(isPreview ? text('The preview could not be verified. Try again.') : UNVERIFIED_TEXT)

function retryTime(header: string | null): number {
  const now = realNow()
  const seconds = header?.trim() ? Number(header) : Number.NaN
  const at = Number.isFinite(seconds) ? now + Math.max(1, seconds) * 1000 : Date.parse(header ?? '')
  return at > now ? at : now + USUAL_RETRY_MS
}

function tooManyChecks({ headers }: Reply, isPreview: boolean, { strategy, verified }: EmbedCheckResult) {
  const isShown = isPreview || strategy === 'proxy'
  const error = isShown
    ? { message: text('Too many webpage checks. Wait a moment before trying again.') }
    : null
  const retryAt = isShown || !verified ? retryTime(headers.get('Retry-After')) : undefined
  return { error, canRetry: true, strategy, verified, retryAt }
}

function readAnswer(answer: AnyRecord, isPreview: boolean): EmbedCheckResult {
  const origins = frameChainOrigins()
  const error = embedVerdict(answer, origins, !isPreview)
  const isFinal = answer.code === 'unsafe_target' || (isPreview && answer.code === 'proxy_policy')
  const result = { ...UNCHECKED, error, canRetry: !isFinal }
  if (answer.strategy === 'direct') return { ...result, verified: true }
  const status = Number(answer.status)
  if (error || answer.code || !(status >= 200 && status < 400)) return result
  const needsProxy = answer.framedDiffers === true || (!isPreview && framingNeedsProxy(answer, origins))
  return { ...result, strategy: needsProxy ? 'proxy' : 'direct', verified: !isPreview }
}

/** Asks with the person's session, if any. On stage a refusal is retried with a new room token. */
async function askServer(
  { url, isPreview, roomToken }: EmbedCheckRequest,
  signal: AbortSignal,
): Promise<Reply> {
  const ask = async (token: string | null) => {
    const query = new URLSearchParams({ url, preview: '1' })
    if (!token) query.set('pt', await roomToken.get().catch(() => Promise.reject(new NoProxyToken())))
    const call = { token, signal, timeoutMs: null, cache: 'no-store' } as const
    const reply = await requestReply(`/proxy/check-embed?${query}`, call)
    if (reply.status === 401) roomToken.drop()
    return reply
  }
  const first = await ask(getAuthToken())
  return first.status === 401 && !isPreview ? ask(null) : first
}

/** Never rejects. After "too many requests" it answers `before`, the last result for the page. */
export async function checkWebEmbed(request: EmbedCheckRequest, before = UNCHECKED, signal?: AbortSignal) {
  const { isPreview } = request
  const unknown = isPreview ? genericFailure(true) : UNCHECKED
  try {
    return await withRealDeadline<EmbedCheckResult>(WEB_CHECK_TIMEOUT_MS, signal, async (limited) => {
      const reply = await askServer(request, limited)
      const { status, body } = reply
      if (status === 429) return tooManyChecks(reply, isPreview, before)
      if (status === 401)
        return failure(
          isPreview
            ? text('Your session has expired. Sign in again to preview this webpage.')
            : UNVERIFIED_TEXT,
        )
      const isAboutThePage = status < 300 || status === 400 || status === 403
      return body && isAboutThePage ? readAnswer(body, isPreview) : unknown
    })
  } catch (error) {
    if (error instanceof NoProxyToken) return genericFailure(isPreview)
    return isPreview && recordOf(error).name === 'TimeoutError' ? failure(TOO_SLOW_TEXT) : unknown
  }
}
