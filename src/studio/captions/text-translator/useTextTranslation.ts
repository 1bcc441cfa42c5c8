import { useEffect, useState } from 'react'
import { statusOf } from '@/lib/api/ApiError'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { translateText } from '../lines/translateText'

const TYPING_PAUSE_MS = 500

const describeFailure = (error: unknown) =>
  statusOf(error) === 503
    ? text('Translation is coming back shortly.')
    : text('Translation failed. Please try again.')

export interface TranslatedText {
  input: string
  source: string
  target: string
  /** The translation, if it is known already. */
  known?: string
}

/**
 * Swaps the languages. The translation becomes the input; without a translation the input stays.
 */
export const swapLanguages = (
  { input, source, target }: TranslatedText,
  translation: string,
): TranslatedText =>
  translation
    ? { input: translation, source: target, target: source, known: input }
    : { input, source: target, target: source }

/** Translates half a second after the last change. A result is shown only with the input that it was made for. */
export function useTextTranslation({ input, source, target, known }: TranslatedText) {
  const key = input.trim() && known === undefined ? JSON.stringify([input, source, target]) : null
  const [result, setResult] = useState<{ key: string; translation?: string; failure?: string }>()
  useEffect(() => {
    if (!key) return undefined
    const typing = new AbortController()
    const { signal } = typing
    const run = async () => {
      if (!(await wait(TYPING_PAUSE_MS, signal))) return
      try {
        const translation = await translateText(input, source, target, { signal })
        if (!signal.aborted) setResult({ key, translation })
      } catch (error) {
        if (signal.aborted) return
        logger.error('Translation error:', error)
        setResult({ key, failure: describeFailure(error) })
      }
    }
    void run()
    return () => typing.abort()
  }, [key, input, source, target])
  const current = result?.key === key ? result : undefined
  return {
    translation: known ?? current?.translation ?? '',
    placeholder: current?.failure ?? text('Translation will appear here...'),
    isTranslating: key !== null && !current,
  }
}
