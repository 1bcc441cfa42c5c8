import { useMemo } from 'react'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { sessionNounText } from '../model/page/sessionNoun'

/** The page's translator, which says "meeting" where the session is one. */
export function useSessionNounTranslator(isMeeting: boolean): Translate {
  const t = useTranslation()
  return useMemo<Translate>(
    () => (isMeeting ? (sentence, values) => t(sessionNounText(sentence), values) : t),
    [isMeeting, t],
  )
}
