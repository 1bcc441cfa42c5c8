import { Pause } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioNotice } from '../controls/StudioNotice'
import { heldEventOf } from '../session/heldEvent'
import { useStudio, useStudioRole } from '../state/useStudio'

/** Tells the audience of a planned live stream why it neither sees nor hears anybody while that is off air. */
export default function PausedStreamNotice() {
  const t = useTranslation()
  const studio = useStudio()
  const { sessionType } = useStudioRole()
  const isPlanned = useLive(heldEventOf(studio)) !== ''
  const isOnAir = useLive(studio.room, ({ isLiveStreaming }) => isLiveStreaming)
  if (sessionType !== 'livestream' || !isPlanned || isOnAir) return null
  return <StudioNotice icon={Pause} title={t('The host has paused this live stream')} />
}
