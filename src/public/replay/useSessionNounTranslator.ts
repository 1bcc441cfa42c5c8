import { useMemo } from 'react'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { type SessionNoun, wordingFor } from '../model/page/sessionNoun'

/** The page's translator, which calls the session what it is: a webinar, a meeting or a live stream. */
export function useSessionNounTranslator(noun: SessionNoun): Translate {
  const t = useTranslation()
  return useMemo<Translate>(() => {
    const wording = wordingFor(noun)
    return (sentence, values) => t(wording(sentence), values)
  }, [noun, t])
}
