/*
 * Shows the planned time in a QuestionDialog and, once confirmed, goes on to askAboutGuests, so
 * this dialog does not start the webinar by itself. Cancelling has no handler of its own and
 * merely closes the dialog.
 */
import { CalendarClock } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { formatFullDayTime } from '@/lib/time/formats'
import type { DialogProps } from '../places/Place'
import { askAboutGuests } from '../session/webinar/startWebinar'
import { useStudio } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

/** Asks before a planned event starts long before its time: once ended, it is over for all who have registered. */
export default function StartEarlyDialog({ startsAt, ...dialog }: DialogProps & { startsAt: number }) {
  // startsAt is split off from the other props because QuestionDialog passes what it does not know
  // on to the dialog's content.
  const t = useTranslation()
  const studio = useStudio()
  return (
    <QuestionDialog
      {...dialog}
      icon={CalendarClock}
      title={t('This event is planned for later')}
      subject={formatFullDayTime(startsAt)}
      cancelLabel={t('Not yet')}
      confirmLabel={t('Start now')}
      onConfirm={() => askAboutGuests(studio)}
    >
      {t(
        'If you start it now, your audience can come in. When you end it, the event counts as held. To try out your studio you need not start it: nobody sees anything of it before.',
      )}
    </QuestionDialog>
  )
}
