import type { WaitingGuest } from '@protocol/room/waitingRoom'
import { useTranslation } from '@/lib/language/translate'
import { formatMoment } from '@/lib/time/formats'

/** Tells a doctor which patient waits: two may have one name, or one comes on the wrong day. */
export function AppointmentTime({ appointmentAt }: Pick<WaitingGuest, 'appointmentAt'>) {
  const t = useTranslation()
  if (appointmentAt === undefined) return null
  return (
    <span className="block text-xs text-muted-foreground tabular-nums">
      {t('Appointment: {time}', { time: formatMoment(appointmentAt) })}
    </span>
  )
}
