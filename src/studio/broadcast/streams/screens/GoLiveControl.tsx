import { RadioTower } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useReadPress } from '@/lib/time/useReadPress'
import { StudioControl } from '../../../controls/StudioControl'
import { goLive } from '../../../session/webinar/startWebinar'
import { useStudio } from '../../../state/useStudio'
import { streamsOf } from '../LiveStreams'

/** Takes a live stream on air, and off it. */
export default function GoLiveControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { streams, isBusy } = useLive(streamsOf(studio))
  const isStarting = useLive(studio.session, ({ webinarChange }) => webinarChange !== null)
  // Once a planned stream has started, the webinar's button ends it. This one only starts it.
  const isPlanned = studio.entry.get().webinarId !== ''
  const isOnAir = useLive(studio.room, ({ isLiveStreaming }) => isLiveStreaming) || streams.length > 0
  const isLive = isOnAir && !isPlanned
  const press = useReadPress(isLive ? 'end' : 'start', isBusy || isStarting)
  return (
    <StudioControl
      icon={RadioTower}
      caption={isLive ? t('End Stream') : t('Go Live')}
      tone={isLive ? 'danger' : 'on'}
      isBusy={isBusy || isStarting}
      isMain
      onClick={() => press(() => goLive(studio))}
    />
  )
}
