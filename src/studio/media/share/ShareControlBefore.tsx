import { ScreenShare } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { canCaptureScreen, hasNativeScreenShare } from '@/realtime/local-media/screen/screenSupport'
import { StudioControl } from '../../controls/StudioControl'
import { WithOptions } from '../../controls/WithOptions'
import { useStudio } from '../../state/useStudio'

/** The share's button before the page has joined: until then nobody can share. */
export function ShareControlBefore() {
  const t = useTranslation()
  const { rtcClient } = useStudio().media.get()
  const control = <StudioControl icon={ScreenShare} caption={t('Share')} label={t('Share screen')} disabled />
  if (!canCaptureScreen() || hasNativeScreenShare(rtcClient)) return control
  return (
    <WithOptions label={t('Share Options')} renderOptions={() => null}>
      {control}
    </WithOptions>
  )
}
