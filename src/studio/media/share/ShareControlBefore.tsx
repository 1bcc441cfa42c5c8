/*
 * Draws the same share button as a disabled placeholder, and hands the screen share loader to
 * `loadAhead` as soon as the module is evaluated.
 */
import { ScreenShare } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { loadScreenShare } from '@/realtime/local-media/screen/client/createScreenShare'
import { canCaptureScreen, hasNativeScreenShare } from '@/realtime/local-media/screen/screenSupport'
import { StudioControl } from '../../controls/StudioControl'
import { WithOptions } from '../../controls/WithOptions'
import { loadAhead } from '../../places/loadAhead'
import { useStudio } from '../../state/useStudio'

loadAhead(loadScreenShare)

/** The share's button before the page has joined: until then nobody can share. */
export function ShareControlBefore() {
  const t = useTranslation()
  // Read once, without subscribing: a later change of the client does not redraw this placeholder
  // by itself.
  const { rtcClient } = useStudio().media.get()
  const control = <StudioControl icon={ScreenShare} caption={t('Share')} label={t('Share screen')} disabled />
  // The same choice between plain button and menu as in ShareControl, so the control keeps its
  // shape when the real one takes over.
  if (!canCaptureScreen() || hasNativeScreenShare(rtcClient)) return control
  return (
    <WithOptions label={t('Share Options')} renderOptions={() => null} disabled>
      {control}
    </WithOptions>
  )
}
