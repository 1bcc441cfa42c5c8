import { trimmedTextOf } from '@protocol/fields'
import { refusalIn, statusOf } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import { appParams } from '@/lib/settings/appParams'
import { isAutoDetectLanguage } from '@/realtime/speech/languages/captionLanguages'

const TIMEOUT_MS = 8_000
const DEFAULT_PAUSE_MS = 5_000
const LONGEST_PAUSE_MS = 120_000
const UNAVAILABLE = 'Translation service unavailable'

/**
 * How long to wait before the next request if the translation service is busy; 0 after any other
 * failure.
 */
export function pauseAskedFor(error: unknown): number {
  const refusal = refusalIn(error)
  if (refusal?.status !== 429) return 0
  const askedMs = (refusal.retryAfter ?? 0) * 1_000
  return Math.min(askedMs || DEFAULT_PAUSE_MS, LONGEST_PAUSE_MS)
}

const requestTranslation = (text: string, sourceLang: string, targetLang: string, signal?: AbortSignal) =>
  requestJson('/translate', {
    method: 'POST',
    body: { text, sourceLang, targetLang },
    base: appParams.authSessionApiUrl,
    timeoutMs: TIMEOUT_MS,
    signal,
    failsOn: 'status',
    fallbackText: UNAVAILABLE,
  })

/**
 * Translates a text. Errors are thrown as they came only if the service is busy (429, 503) or the
 * caller aborts.
 */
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
    if ([429, 503].includes(statusOf(error))) throw error
  }
  throw new Error(UNAVAILABLE)
}
