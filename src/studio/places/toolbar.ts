/*
 * Declares the controls under the stage as data: each entry joins an id and a component with an
 * optional role test and an optional staysOnPhone flag. Controls imported at the top belong to
 * this module's own code, while the share, pointing, store and phone app controls are loaded
 * through import functions. The share control also names a Before component next to its import.
 */
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isNativeApp } from '@/lib/platform/device'
import { CaptionsControl } from '../captions/CaptionPlaces'
import { ElementsControl } from '../elements/ElementPlaces'
import { HandControl } from '../hands/HandControl'
import { CameraButton, MicrophoneButton } from '../media/devices/DeviceButtons'
import { ShareControlBefore } from '../media/share/ShareControlBefore'
import { ReactionsEffectsMenu } from '../reactions/ReactionsEffectsMenu'
import { LayoutControl } from '../stage/LayoutControl'
import { SettingsControl } from '../toolbar/SettingsControl'
import { SpeakerControl } from '../top-bar/controls/DeviceControls'
import { afterJoining } from './afterJoining'
import { forManagers, forSenders } from './audiences'
import type { ControlEntry } from './Place'
import { hasElements } from './wanted'

/** What a person does for themselves, under the stage: microphone, camera, share, reactions, hand, layout, settings. */
export const TOOLBAR: readonly ControlEntry[] = [
  { id: 'microphone', Part: MicrophoneButton, isShown: forSenders, staysOnPhone: true },
  { id: 'camera', Part: CameraButton, isShown: forSenders, staysOnPhone: true },
  {
    id: 'share',
    Part: afterJoining(() => import('../media/share/ShareControl'), { Before: ShareControlBefore }),
    isShown: forSenders,
  },
  {
    id: 'pointing',
    Part: afterJoining(() => import('../media/share/pointing/PointingControls')),
    isShown: forSenders,
  },
  { id: 'elements', Part: ElementsControl, isShown: forManagers },
  {
    id: 'store',
    Part: afterJoining(() => import('../elements/StoreControl'), { unless: hasElements }),
    // Shown to those who don't control the stage, whereas the `elements` entry above asks
    // forManagers. The `unless` on this entry concerns the wait for the join, not visibility: with
    // one active element in the room hasElements is true, with an empty list it is false.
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
