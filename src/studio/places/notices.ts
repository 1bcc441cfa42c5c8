/*
 * Lists what can appear as a notice under the top bar and what floats over the page, for
 * `PlaceParts` to mount. An entry passes two gates: `isShown` decides by role whether it is
 * mounted at all, and `afterJoining` decides when its code loads. `unless` opens the second gate
 * early, when the room already has breakouts or elements to show. Parts that are imported
 * directly, such as the recording strip and the connection notice, come with the page and don't
 * wait for the join. Each wrapper is made once, when this module loads; making one during a render
 * would give a new component type and remount the part.
 */
import { PostPurchaseLayer } from '@/elements/stage/checkout/after-purchase/PostPurchaseLayer'
import { overlaysAreDue } from '@/lib/dialogs/overlays'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { hasDesktopScreenSharePicker } from '@/lib/platform/desktopScreenShare'
import { AiNoticeWhileAtWork, IslandAmongNotices } from '../assistant/OxaPlaces'
import { RecordingAlerts } from '../broadcast/recording/screens/RecordingAlerts'
import { RecordingStrip } from '../broadcast/recording/screens/RecordingStrip'
import { ConnectionNotice } from '../notices/ConnectionNotice'
import { hasScenes } from '../production/panel/productionFeatures'
import { afterJoining } from './afterJoining'
import { forDoorkeepers, forManagers, forPeople, forSenders } from './audiences'
import type { SlotEntry } from './Place'
import { hasBreakouts, hasElements } from './wanted'

/** Cards in a centered column under the top bar; `StudioNotice` draws one. Never for the recorder. */
export const TOP_NOTICES: readonly SlotEntry[] = [
  { id: 'assistant', Part: IslandAmongNotices },
  { id: 'recording', Part: RecordingStrip },
  { id: 'recording-alerts', Part: RecordingAlerts, isShown: ({ isHost }) => !isHost },
  {
    id: 'recording-audio',
    Part: afterJoining(() => import('../broadcast/recording/screens/RecordingAudioNotice')),
    // The host gets this one and everybody else gets `recording-alerts`, so no person has both.
    isShown: ({ isHost }) => isHost,
  },
  { id: 'unpaid-lots', Part: afterJoining(() => import('../notices/UnpaidLotNotices')), isShown: forPeople },
  {
    id: 'breakouts',
    Part: afterJoining(() => import('../breakouts/BreakoutPill'), { unless: hasBreakouts }),
  },
  { id: 'connection', Part: ConnectionNotice },
  {
    id: 'backstage',
    Part: afterJoining(() => import('../notices/BackstageNotice')),
    isShown: forSenders,
  },
  {
    id: 'paused-stream',
    Part: afterJoining(() => import('../notices/PausedStreamNotice')),
    // Compares the role itself, so people with any other role don't load this part, whatever they
    // may do in the room.
    isShown: ({ role }) => role === 'viewer',
  },
  { id: 'devices', Part: afterJoining(() => import('../notices/DeviceNotices')) },
  {
    id: 'scene-preview',
    Part: afterJoining(() => import('../production/scenes/PreviewProgramBar')),
    isShown: hasScenes,
  },
  { id: 'share', Part: afterJoining(() => import('../media/share/ShareNotice')) },
  {
    id: 'specialist',
    Part: afterJoining(() => import('../clinic/SpecialistRequestNotice')),
    // A part that isn't shown is never mounted, so other kinds of rooms don't fetch this code.
    isShown: ({ isVisitRoom }) => isVisitRoom,
  },
  {
    id: 'waiting-guests',
    Part: afterJoining(() => import('../panels/people/StudioWaitingPrompt')),
    isShown: forDoorkeepers,
  },
  {
    id: 'urgent-query',
    Part: afterJoining(() => import('../urgent-queries/UrgentQueryNotice')),
    // Asks for the host and not for `canManage`, which is a flag of its own; `forManagers` would
    // answer by that one instead.
    isShown: ({ isHost }) => isHost,
  },
  { id: 'announcements', Part: afterJoining(() => import('../announcements/SessionAnnouncementNotices')) },
]

/**
 * What floats over the whole live page and decides by itself when to draw: announcements, effects, raised hands,
 * breakout banners, selling pop-ups. Also for the recorder, unless `isShown` says otherwise.
 */
export const FLOATING_PARTS: readonly SlotEntry[] = [
  { id: 'tooltips', Part: afterJoining(() => import('../controls/ControlTooltips')), isShown: forPeople },
  {
    id: 'screen-picker',
    Part: afterJoining(() => import('@/realtime/local-media/screen/picker/DesktopScreenPicker')),
    isShown: hasDesktopScreenSharePicker,
  },
  {
    id: 'toast-lanes',
    Part: lazyExtra(() => import('../notices/toast-lanes/ToastLanes'), overlaysAreDue),
    isShown: forPeople,
  },
  { id: 'ai-features', Part: AiNoticeWhileAtWork, isShown: forPeople },
  {
    id: 'breakouts',
    Part: afterJoining(() => import('../breakouts/BreakoutsLayer'), { unless: hasBreakouts }),
    isShown: forPeople,
  },
  {
    id: 'question',
    Part: afterJoining(() => import('../panels/questions/QuestionOnStage'), { unless: hasElements }),
  },
  {
    id: 'covered-stage',
    Part: afterJoining(() => import('../notices/CoveredStageNotice')),
    isShown: forPeople,
  },
  { id: 'purchases', Part: afterJoining(() => import('../notices/PurchaseNotices')), isShown: forManagers },
  { id: 'post-purchase', Part: PostPurchaseLayer, isShown: forPeople },
  { id: 'reactions', Part: afterJoining(() => import('../reactions/ReactionLayers')) },
]
