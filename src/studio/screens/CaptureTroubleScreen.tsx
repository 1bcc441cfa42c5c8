import { VideoOff, WifiOff } from 'lucide-react'
import { StudioStatusScreen } from '@/entry/status-screens/StudioStatusScreen'
import { text } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { captureHealthOf } from '../media/access/captureHealth'
import { useStudio } from '../state/useStudio'

/** Says that a clinic visit's call could not be confirmed. */
export function CaptureTroubleScreen() {
  const studio = useStudio()
  const isCaptureOff = useLive(captureHealthOf(studio)) === 'off'
  const { ownerBrand, loaderBrand } = studio.entry.get()
  const isOffline = !navigator.onLine
  const waiting = isOffline
    ? text("Couldn't reach the server. Check your connection.")
    : text('This is taking longer than usual.')
  return (
    <StudioStatusScreen
      icon={isOffline ? WifiOff : VideoOff}
      title={text('Visit connection needs attention')}
      description={
        isCaptureOff
          ? text('Your camera and microphone are off. Try rejoining, or contact the clinic.')
          : waiting
      }
      actionLabel={text('Rejoin session')}
      onAction={() => window.location.reload()}
      brandName={ownerBrand.name}
      loaderBrand={loaderBrand}
    />
  )
}
