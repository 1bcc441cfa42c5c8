/*
 * Turns the server's answer about a page into the sentence that explains why it cannot be shown,
 * or null if it may be tried. Faults are sought in a fixed order: an unsafe target, a check that
 * did not succeed, the HTTP status, the content and last the framing headers. The live stage
 * leaves this path early for doubtful answers and never reports framing, since readAnswer in
 * checkWebEmbed chooses the proxy for that.
 */
import { type AnyRecord, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { parseUrl } from '@/lib/links/parseUrl'
import { framingPolicy } from './framingPolicy'

export const UNVERIFIED_TEXT = text('The webpage could not be verified. Try again.')
export const TOO_SLOW_TEXT = text("The site took too long to respond to Halvo's check. Try again.")

/** Why a page cannot be shown: a sentence for the translator, with its values. */
export interface EmbedVerdict {
  /**
   * May hold placeholders such as {status}, which are filled from `vars` when FailurePanel
   * translates it.
   */
  message: string
  vars?: Record<string, number>
}

/** Sites also answer a suspected robot like this. A person's browser may still get the page. */
const DOUBTFUL_STATUSES = new Set([401, 403, 429, 503])
/**
 * Tested against the bare media type in lower case. The empty last alternative lets a page without
 * a content type pass.
 */
const SHOWN_TYPE = /^(?:(?:text|image|audio|video)\/.*|application\/(?:pdf|json|xml|xhtml\+xml)|)$/
const FRAMING_TEXTS = {
  allowed: null,
  blocked: text('This site blocks direct embedding. The live stage may use the Halvo proxy.'),
  unverifiable: text('This browser cannot verify the embedding policy of all parent frames.'),
}

/**
 * Tells whether the check itself failed, before anything is said about the page. The codes come
 * first because they explain a missing status; without a code, a whole-number status means that
 * the site has answered.
 */
function checkFault({ code, status, canEmbed, error }: AnyRecord): string | null {
  if (code === 'proxy_policy')
    return text('Halvo policy blocks this URL or a redirect. Ask an administrator to allow it.')
  if (code === 'timeout') return TOO_SLOW_TEXT
  if (Number.isInteger(status)) return null
  const isOlderForm = canEmbed !== undefined && !error
  return isOlderForm
    ? text('Webpage verification requires an updated API. Try again shortly.')
    : UNVERIFIED_TEXT
}

/**
 * Expects a status from 200 to 399. No content is looked for first, as such an answer needs no
 * type or final address to be judged.
 */
function contentFault({ status, finalUrl, contentType, contentDisposition }: AnyRecord): string | null {
  if (status === 204 || status === 205) return text('The webpage returned no content to display.')
  const page = parseUrl(textOf(finalUrl))
  if (!page) return UNVERIFIED_TEXT
  if (page.protocol !== 'https:')
    return text('The webpage redirects to an insecure URL and cannot be displayed.')
  const [mediaType = ''] = textOf(contentType).toLowerCase().split(';')
  // An attachment counts as a file whatever its type: a PDF is shown, but not with "Attachment;
  // filename=a.pdf".
  const isFile =
    /^attachment\s*(?:;|$)/i.test(textOf(contentDisposition).trim()) || !SHOWN_TYPE.test(mediaType.trim())
  return isFile ? text('This URL returns a file that cannot be displayed.') : null
}

/** Judges the server's check. A preview reports every doubt; the live stage tries it anyway. */
export function embedVerdict(
  answer: AnyRecord,
  origins: readonly string[],
  liveStage: boolean,
): EmbedVerdict | null {
  // Comes before the exits below, so that neither the live stage nor a direct strategy can get
  // past it.
  if (answer.code === 'unsafe_target') return { message: text('Use a public HTTPS webpage.') }
  if (answer.strategy === 'direct') return null
  const status = Number(answer.status)
  const doubt = checkFault(answer)
  // On stage a 403 ends here without a message, while a 404 goes on and is reported.
  if (liveStage && (doubt || DOUBTFUL_STATUSES.has(status))) return null
  if (doubt) return { message: doubt }
  if (status < 200 || status >= 400)
    return { message: text('The webpage returned HTTP {status}.'), vars: { status } }
  // Framing is judged only if the content has no fault, and "allowed" maps to null, which means no
  // verdict.
  const message = contentFault(answer) ?? (liveStage ? null : FRAMING_TEXTS[framingPolicy(answer, origins)])
  return message ? { message } : null
}
