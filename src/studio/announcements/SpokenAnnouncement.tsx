import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'
import { announcementsOf } from './Announcements'

/**
 * Lets screen readers read the newest announcement. They only notice changes in a live region that
 * was there before, so it is mounted apart from the cards.
 */
export function SpokenAnnouncement() {
  const t = useTranslation()
  const shown = useLive(announcementsOf(useStudio()))
  const [spoken, setSpoken] = useState({ known: shown, text: '', count: 0 })
  if (shown !== spoken.known) {
    const newest = shown.findLast((one) => !spoken.known.includes(one))
    setSpoken({ known: shown, text: newest?.text ?? spoken.text, count: spoken.count + (newest ? 1 : 0) })
  }
  // Screen readers repeat the same words only if the region's text changes, so every second one
  // gets an invisible character.
  const variation = spoken.count % 2 ? '' : '\u200B'
  return (
    <p aria-live="polite" aria-atomic className="sr-only">
      {spoken.text && `${t('Session Announcement')}: ${spoken.text}${variation}`}
    </p>
  )
}
