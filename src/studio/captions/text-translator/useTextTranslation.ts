import { useEffect, useState } from 'react'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { translateText, TranslationError } from '../lines/translateText'

const TYPING_PAUSE_MS = 500

const describeFailure = (error: unknown) =>
  error instanceof TranslationError && error.status === 503
    ? text('Translation is coming back shortly.')
    : text('Translation failed. Please try again.')

/** Translates half a second after the last change. A result is shown only with the input that it was made for. */
export function useTextTranslation({
  input,
  source,
  target,
}: {
  input: string
  source: string
  target: string
}) {
  const key = input.trim() ? JSON.stringify([input, source, target]) : null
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
    translation: current?.translation ?? '',
    placeholder: current?.failure ?? text('Translation will appear here...'),
    isTranslating: key !== null && !current,
  }
}
