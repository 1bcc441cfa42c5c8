import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { WithOptions } from '../../controls/WithOptions'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useStudio } from '../../state/useStudio'

const DeviceMenu = lazyPage(() => import('./DeviceMenu'))

/** Gives a device's button a small neighbor that lists the other devices. A phone finds them in the settings. */
export function WithDeviceMenu({ kind, children }: { kind: 'audio' | 'camera'; children: ReactNode }) {
  const t = useTranslation()
  const label = kind === 'audio' ? t('Choose microphone and speaker') : t('Choose camera')
  // The phone app's own engine chooses its devices by the route.
  const isNative = useLive(useStudio().media, ({ nativeVoiceMode, rtcClient }) =>
    kind === 'audio' ? nativeVoiceMode : rtcClient?.isNativeEngineClient,
  )
  if (useStudioLayoutKind() !== 'desk' || isNative) return children
  return (
    <WithOptions label={label} renderOptions={(close) => <DeviceMenu kind={kind} onClose={close} />}>
      {children}
    </WithOptions>
  )
}
