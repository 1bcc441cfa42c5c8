import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'
import { StatusMark } from '../top-bar/marks/StatusMark'

const StreamHealthMonitor = lazyExtra(() => import('./health/StreamHealthMonitor'))

const useIsLive = () => useLive(useStudio().room, ({ isLiveStreaming }) => isLiveStreaming)

/** Tells everybody in the room that it is being streamed. */
export function LiveMark() {
  const t = useTranslation()
  if (!useIsLive()) return null
  return (
    <StatusMark role="status" tone="live">
      {t('LIVE')}
    </StatusMark>
  )
}

/** Loads the health monitor when the room goes live. */
export const StreamHealthWhileLive = () => (useIsLive() ? <StreamHealthMonitor /> : null)
