import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isNativeApp } from '@/lib/platform/device'
import { CaptionsControl } from '../captions/CaptionPlaces'
import { ElementsControl } from '../elements/ElementPlaces'
import { HandControl } from '../hands/HandControl'
import { CameraButton, MicrophoneButton } from '../media/devices/DeviceButtons'
import { ShareControl } from '../media/share/ShareControl'
import { ReactionsEffectsMenu } from '../reactions/ReactionsEffectsMenu'
import { LayoutControl } from '../stage/LayoutControl'
import { SettingsControl } from '../toolbar/SettingsControl'
import { SpeakerControl } from '../top-bar/controls/DeviceControls'
import { forManagers, forSenders } from './audiences'
import type { ControlEntry } from './Place'

/** What a person does for themselves, under the stage: microphone, camera, share, reactions, hand, layout, settings. */
export const TOOLBAR: readonly ControlEntry[] = [
  { id: 'microphone', Part: MicrophoneButton, isShown: forSenders, staysOnPhone: true },
  { id: 'camera', Part: CameraButton, isShown: forSenders, staysOnPhone: true },
  { id: 'share', Part: ShareControl, isShown: forSenders },
  {
    id: 'pointing',
    Part: lazyExtra(() => import('../media/share/pointing/PointingControls')),
    isShown: forSenders,
  },
  { id: 'elements', Part: ElementsControl, isShown: forManagers },
  {
    id: 'store',
    Part: lazyExtra(() => import('../elements/StoreControl')),
    isShown: ({ controlsStage }) => !controlsStage,
  },
  { id: 'effects', Part: ReactionsEffectsMenu, staysOnPhone: true },
  { id: 'hand', Part: HandControl },
  { id: 'captions', Part: CaptionsControl },
  { id: 'speaker', Part: SpeakerControl },
  { id: 'phone-app', Part: lazyExtra(() => import('../phone-app/PhoneAppControls')), isShown: isNativeApp },
  { id: 'layout', Part: LayoutControl, isShown: forSenders },
  { id: 'settings', Part: SettingsControl },
]
