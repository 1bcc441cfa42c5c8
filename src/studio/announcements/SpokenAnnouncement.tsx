import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'
import { announcementsOf } from './Announcements'

/** Reads the newest announcement out. It stands apart from the cards: a live region must be there before it speaks. */
export function SpokenAnnouncement() {
  const t = useTranslation()
  const shown = useLive(announcementsOf(useStudio()))
  const [spoken, setSpoken] = useState({ known: shown, text: '', count: 0 })
  if (shown !== spoken.known) {
    const newest = shown.findLast((one) => !spoken.known.includes(one))
    setSpoken({ known: shown, text: newest?.text ?? spoken.text, count: spoken.count + (newest ? 1 : 0) })
  }
  // The same words are read again only when the region's text differs.
  const variation = spoken.count % 2 ? '' : '\u200B'
  return (
    <p aria-live="polite" aria-atomic className="sr-only">
      {spoken.text && `${t('Session Announcement')}: ${spoken.text}${variation}`}
    </p>
  )
}
