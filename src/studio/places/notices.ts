import { PostPurchaseLayer } from '@/elements/stage/checkout/after-purchase/PostPurchaseLayer'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { hasDesktopScreenSharePicker } from '@/lib/platform/screenSharePicks'
import { SpokenAnnouncement } from '../announcements/SpokenAnnouncement'
import { AiNoticeWhileAtWork, IslandAmongNotices } from '../assistant/OxaPlaces'
import { RecordingAlerts } from '../broadcast/recording/screens/RecordingAlerts'
import { RecordingStrip } from '../broadcast/recording/screens/RecordingStrip'
import { ShareNotice } from '../media/share/ShareNotice'
import { BlockedDeviceNotice } from '../notices/BlockedDeviceNotice'
import { CaptureDeviceNotice } from '../notices/CaptureDeviceNotice'
import { ConnectionNotice } from '../notices/ConnectionNotice'
import { DarkCameraNotice } from '../notices/DarkCameraNotice'
import { hasScenes } from '../production/panel/productionFeatures'
import { forManagers, forPeople } from './audiences'
import type { PlaceEntry } from './Place'

/** Cards in a centred column under the top bar; `StudioNotice` draws one. Never for the recorder. */
export const TOP_NOTICES: readonly PlaceEntry[] = [
  { id: 'assistant', Part: IslandAmongNotices },
  { id: 'recording', Part: RecordingStrip },
  { id: 'recording-alerts', Part: RecordingAlerts, isShown: ({ isHost }) => !isHost },
  {
    id: 'recording-audio',
    Part: lazyExtra(() => import('../broadcast/recording/screens/RecordingAudioNotice')),
    isShown: ({ isHost }) => isHost,
  },
  { id: 'breakouts', Part: lazyExtra(() => import('../breakouts/BreakoutPill')) },
  { id: 'connection', Part: ConnectionNotice },
  { id: 'blocked-device', Part: BlockedDeviceNotice },
  { id: 'capture-device', Part: CaptureDeviceNotice },
  { id: 'dark-camera', Part: DarkCameraNotice },
  {
    id: 'scene-preview',
    Part: lazyExtra(() => import('../production/scenes/PreviewProgramBar')),
    isShown: hasScenes,
  },
  { id: 'share', Part: ShareNotice },
  {
    id: 'specialist',
    Part: lazyExtra(() => import('../clinic/SpecialistRequestNotice')),
    isShown: ({ isVisitRoom }) => isVisitRoom,
  },
  {
    id: 'waiting-guests',
    Part: lazyExtra(() => import('../panels/people/StudioWaitingPrompt')),
    isShown: forManagers,
  },
  {
    id: 'urgent-query',
    Part: lazyExtra(() => import('../urgent-queries/UrgentQueryNotice')),
    isShown: ({ isHost }) => isHost,
  },
  { id: 'announcements', Part: lazyExtra(() => import('../announcements/SessionAnnouncementNotices')) },
]

/**
 * What floats over the whole live page and decides by itself when to draw: announcements, effects, raised hands,
 * breakout banners, selling pop-ups. Also for the recorder, unless `isShown` says otherwise.
 */
export const LAYERS: readonly PlaceEntry[] = [
  {
    id: 'screen-picker',
    Part: lazyExtra(() => import('@/realtime/local-media/screen/picker/DesktopScreenPicker')),
    isShown: hasDesktopScreenSharePicker,
  },
  {
    id: 'toast-lanes',
    Part: lazyExtra(() => import('../notices/toast-lanes/ToastLanes')),
    isShown: forPeople,
  },
  { id: 'ai-features', Part: AiNoticeWhileAtWork, isShown: forPeople },
  { id: 'spoken-announcement', Part: SpokenAnnouncement, isShown: forPeople },
  { id: 'breakouts', Part: lazyExtra(() => import('../breakouts/BreakoutsLayer')), isShown: forPeople },
  { id: 'question', Part: lazyExtra(() => import('../panels/questions/QuestionOnStage')) },
  { id: 'purchases', Part: lazyExtra(() => import('../notices/PurchaseNotices')), isShown: forManagers },
  { id: 'post-purchase', Part: PostPurchaseLayer, isShown: forPeople },
  { id: 'reactions', Part: lazyExtra(() => import('../reactions/ReactionLayers')) },
]
