/*
 * Holds two lists for the top bar: the marks beside the title, which only inform, and the controls
 * for the whole room. The heavier controls are given as import functions, and the rest come with
 * this module. The isShown tests combine role flags with audience helpers, and in two places with
 * the build or the device.
 */
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isMobileRuntime } from '@/lib/platform/device'
import { BUILD_FEATURES } from '@/lib/settings/features'
import { AnnounceControl } from '../announcements/AnnounceControl'
import { LiveMark } from '../broadcast/whileLive'
import { LobbyControl, LockControl } from '../top-bar/controls/AdmissionControls'
import { DashboardControl } from '../top-bar/controls/DashboardControl'
import { FlipCameraControl } from '../top-bar/controls/DeviceControls'
import { SupportControl } from '../top-bar/controls/SupportControl'
import { ClinicRoomBadge, RecordingMark, WatchingMark } from '../top-bar/marks/sessionMarks'
import { forDoorkeepers, forManagers, forStreamers } from './audiences'
import type { ControlEntry, SlotEntry } from './Place'

/** Small marks beside the session's title: recording, live, captions, the phone's audio. */
export const TOP_BAR_STATUS: readonly SlotEntry[] = [
  { id: 'live', Part: LiveMark },
  { id: 'recording', Part: RecordingMark },
  { id: 'watching', Part: WatchingMark },
  { id: 'clinic', Part: ClinicRoomBadge, isShown: ({ isVisitRoom }) => isVisitRoom },
]

/** What concerns the whole room, at the right of the top bar: rewards, recording, going live, webinar, lobby, lock. */
export const TOP_BAR_CONTROLS: readonly ControlEntry[] = [
  {
    id: 'rewards',
    Part: lazyExtra(() => import('../top-bar/controls/RewardsControl')),
    // The build flag comes first: when it is off, nobody gets the control, whatever their role.
    // When it is on, guests are still left out.
    isShown: ({ isGuest }) => BUILD_FEATURES.TOKEN_REWARDS && !isGuest,
  },
  {
    id: 'recording',
    Part: lazyExtra(() => import('../broadcast/recording/screens/RecordingControls')),
    isShown: forManagers,
  },
  {
    id: 'streams',
    Part: lazyExtra(() => import('../broadcast/streams/screens/StreamsPanel')),
    isShown: forStreamers,
  },
  {
    id: 'go-live',
    Part: lazyExtra(() => import('../broadcast/streams/screens/GoLiveControl')),
    // Narrower than the `streams` entry above: a person who passes forStreamers in a session of
    // another type gets that entry but not this one.
    isShown: (role) => forStreamers(role) && role.sessionType === 'livestream',
    staysOnPhone: true,
  },
  {
    id: 'webinar',
    Part: lazyExtra(() => import('../top-bar/controls/WebinarControl')),
    // Either condition is enough. Somebody who fails forStreamers still gets the control when
    // their role has offersWebinarStart, so turning this into an `&&` would take it from them.
    isShown: (role) => forStreamers(role) || role.offersWebinarStart,
    staysOnPhone: true,
  },
  { id: 'announce', Part: AnnounceControl, isShown: forManagers },
  { id: 'lobby', Part: LobbyControl, isShown: forDoorkeepers },
  { id: 'lock', Part: LockControl, isShown: forDoorkeepers },
  { id: 'flip-camera', Part: FlipCameraControl, isShown: isMobileRuntime, staysOnPhone: true },
  { id: 'support', Part: SupportControl },
  { id: 'dashboard', Part: DashboardControl, isShown: ({ canManage, isGuest }) => canManage && !isGuest },
]
