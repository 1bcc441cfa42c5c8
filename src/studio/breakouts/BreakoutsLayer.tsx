import { HostMessageBanner } from '@/audience/breakouts/banners/HostMessageBanner'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'
import { breakoutsOf } from './breakoutsOf'

/** Shows what the host writes to the breakout rooms. */
export default function BreakoutsLayer() {
  const { messages, dismissMessage } = breakoutsOf(useStudio())
  return <HostMessageBanner broadcasts={useLive(messages)} onDismiss={dismissMessage} />
}
