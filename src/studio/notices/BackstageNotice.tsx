import { EyeOff } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { backstageOf } from '@/realtime/room/records/breakouts'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

/** Tells a speaker in the green room, who sees the same stage as before, that the audience does not have them. */
export default function BackstageNotice() {
  const t = useTranslation()
  const { room, entry } = useStudio()
  const isBackstage = useLive(room, (state) => backstageOf(state).includes(entry.get().participantId))
  if (!isBackstage) return null
  return (
    <StudioNotice
      icon={EyeOff}
      severity="warning"
      title={t("You're backstage")}
      message={t("Attendees can't see or hear you until the host sends you live.")}
    />
  )
}
