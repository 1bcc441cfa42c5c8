import { RadioTower } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../../../controls/StudioControl'
import { useStudio } from '../../../state/useStudio'
import { streamsOf } from '../LiveStreams'

/** Takes a live stream on air, and off it. */
export default function GoLiveControl() {
  const t = useTranslation()
  const studio = useStudio()
  const list = streamsOf(studio)
  const { streams, isBusy } = useLive(list)
  const isLive = useLive(studio.room, ({ isLiveStreaming }) => isLiveStreaming) || streams.length > 0
  return (
    <StudioControl
      icon={RadioTower}
      caption={isLive ? t('End Stream') : t('Go Live')}
      tone={isLive ? 'danger' : 'on'}
      isBusy={isBusy}
      onClick={() => void list.goLive()}
    />
  )
}
