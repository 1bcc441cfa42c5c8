/*
 * Tells the host which guests, or how many, would become the audience, and calls
 * startStudioWebinar when the host confirms.
 */
import { Users } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import type { DialogProps } from '../places/Place'
import { startStudioWebinar } from '../session/webinar/startWebinar'
import { useStudio } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

/**
 * Up to this many guests are listed by name; a fourth turns the line into a count.
 */
const MAX_NAMED = 3

/** Asks before a webinar starts while people from the meeting are in the room. An empty name is somebody unnamed. */
export default function StartWithGuestsDialog({
  guests,
  ...dialog
}: DialogProps & { guests: readonly string[] }) {
  const t = useTranslation()
  const studio = useStudio()
  const count = guests.length
  // One unnamed guest is enough to switch to the count: 'Gus' and 'Ida' give "Gus, Ida", but 'Gus'
  // and an empty name give "2 people from your meeting".
  const isNamed = count <= MAX_NAMED && guests.every(Boolean)
  // One person has a text of its own, since the text with {count} is worded for several.
  const counted =
    count === 1 ? t('1 person from your meeting') : t('{count} people from your meeting', { count })
  return (
    <QuestionDialog
      {...dialog}
      icon={Users}
      title={
        count === 1
          ? t('1 person from your meeting is still here')
          : t('{count} people from your meeting are still here', { count })
      }
      subject={isNamed ? guests.join(', ') : counted}
      cancelLabel={t('Not yet')}
      confirmLabel={t('Start webinar')}
      onConfirm={() => void startStudioWebinar(studio)}
    >
      {t(
        'When you start, they stay on as your audience: they watch and hear the stage, and their camera and mic go off. They don’t need to register. You can remove anyone under Attendees.',
      )}
    </QuestionDialog>
  )
}
