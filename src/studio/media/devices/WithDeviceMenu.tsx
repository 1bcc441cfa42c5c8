import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { WithOptions } from '../../controls/WithOptions'
import { useStudioLayoutKind } from '../../page/studioLayout'

const DeviceMenu = lazyPage(() => import('./DeviceMenu'))

/** Gives a device's button a small neighbour that lists the other devices. A phone finds them in the settings. */
export function WithDeviceMenu({ kind, children }: { kind: 'audio' | 'camera'; children: ReactNode }) {
  const t = useTranslation()
  const label = kind === 'audio' ? t('Choose microphone and speaker') : t('Choose camera')
  if (useStudioLayoutKind() !== 'desk') return children
  return (
    <WithOptions label={label} renderOptions={(close) => <DeviceMenu kind={kind} onClose={close} />}>
      {children}
    </WithOptions>
  )
}
