import { textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import { appParams } from '@/lib/settings/appParams'
import { isAutoDetectLanguage } from '@/realtime/speech/languages/captionLanguages'

const TIMEOUT_MS = 8_000
const DEFAULT_PAUSE_MS = 5_000
const LONGEST_PAUSE_MS = 120_000
const UNAVAILABLE = 'Translation service unavailable'

/** A refusal of the translation service. With `retryAfterMs` it asks for a pause. */
export class TranslationError extends Error {
  readonly status: number
  readonly retryAfterMs: number | undefined

  constructor(message: string, status: number, retryAfterMs?: number) {
    super(message)
    this.status = status
    this.retryAfterMs = retryAfterMs
  }
}

/** One request to the translation service; answers its reply as it came. */
async function requestTranslation(
  text: string,
  sourceLang: string,
  targetLang: string,
  signal?: AbortSignal,
): Promise<AnyRecord> {
  const { status, body, retryAfterMs } = await requestReply('/translate', {
    method: 'POST',
    body: { text, sourceLang, targetLang },
    base: appParams.authSessionApiUrl,
    timeoutMs: TIMEOUT_MS,
    signal,
  })
  if (status >= 200 && status < 300) return body ?? {}
  const pauseMs = status === 429 ? Math.min(retryAfterMs || DEFAULT_PAUSE_MS, LONGEST_PAUSE_MS) : undefined
  throw new TranslationError(textOf(body?.error) || textOf(body?.message) || UNAVAILABLE, status, pauseMs)
}

/** A text in another language. Only a busy service (429, 503) and the caller's abort fail with their own errors. */
export async function translateText(
  text: string,
  sourceLang: string,
  targetLang: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<string> {
  if (!text.trim() || (!isAutoDetectLanguage(sourceLang) && sourceLang === targetLang)) return text
  try {
    const { translation } = await requestTranslation(text, sourceLang, targetLang, signal)
    if (trimmedTextOf(translation)) return trimmedTextOf(translation)
  } catch (error) {
    if (signal?.aborted) throw error
    logger.warn('[Translation] Server translation unavailable:', error)
    if (error instanceof TranslationError && [429, 503].includes(error.status)) throw error
  }
  throw new Error(UNAVAILABLE)
}
