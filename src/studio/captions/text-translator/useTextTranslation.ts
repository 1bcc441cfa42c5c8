import { useQuery } from '@tanstack/react-query'
import { statusOf } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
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
  const { data, error, isLoading } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['text-translation', input, source, target],
    async queryFn({ signal }) {
      await wait(TYPING_PAUSE_MS, signal)
      return translateText(input, source, target, { signal })
    },
    enabled: input.trim() !== '' && known === undefined,
  })
  return {
    translation: known ?? data ?? '',
    placeholder: error ? describeFailure(error) : text('Translation will appear here...'),
    isTranslating: isLoading,
  }
}
