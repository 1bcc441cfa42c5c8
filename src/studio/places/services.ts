import { followOxa, lendPageToOxa } from '../assistant/oxaOf'
import { muteSoundsWhileRecording } from '../broadcast/recording/muteSoundsWhileRecording'
import { CaptionServices } from '../captions/CaptionPlaces'
import { followMediaAccess } from '../media/access/followMediaAccess'
import { reportVisitReady } from '../media/access/reportVisitReady'
import { StudioDevices } from '../media/devices/StudioDevices'
import { followDevices } from '../media/followDevices'
import { followPushToTalk } from '../media/pushToTalk'
import { followShare } from '../media/share/followShare'
import { followPointing } from '../media/share/pointing/followPointing'
import { followShareLayout } from '../media/share/shareLayout'
import { ColorMode } from '../page/ColorMode'
import { focusVisitCall } from '../page/focusVisitCall'
import { hintAtAndroidVolume, keepPageLive } from '../page/keepPageLive'
import { registerStudioRemoteControlHandlers } from '../remote-controls/registerStudioRemoteControlHandlers'
import { followWaitingRoom } from '../session/admission/admission'
import { followSessionEnd } from '../session/routing/followSessionEnd'
import { followArrivals } from '../side-panel/arrivals/followArrivals'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isAndroidUserAgent } from '@/entry/prejoin/entryRules'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { shouldSkipJoinIntro } from '@/lib/platform/phoneLayout'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { ChatCommands } from '../panels/chat/ChatCommands'
import { ChatService } from '../panels/chat/ChatService'
import { forManagers, forPeople, forSenders, forStreamers } from './audiences'
import { service } from './service'
import { hasScenes } from '../production/panel/productionFeatures'
import type { PlaceEntry } from './Place'
import { startViewerListPoller } from '../panels/people/webinarViewers'

/**
 * What runs in the background as long as the page stands, also behind its full-page screens and for the recorder.
 * A part draws nothing: `service(follow)` makes one of a plain function.
 */
export const SERVICES: readonly PlaceEntry[] = [
  { id: 'live-page', Part: service(keepPageLive) },
  { id: 'runtime', Part: lazyExtra(() => import('../runtime/RuntimeServices')) },
  { id: 'media-access', Part: service(followMediaAccess) },
  { id: 'session-end', Part: service(followSessionEnd), isShown: forPeople },
  { id: 'device-choices', Part: StudioDevices, isShown: forPeople },
  { id: 'devices', Part: service(followDevices), isShown: forPeople },
  { id: 'device-health', Part: lazyExtra(() => import('../device-health/DeviceHealth')), isShown: forPeople },
  { id: 'push-to-talk', Part: service(followPushToTalk), isShown: forSenders },
  { id: 'share', Part: service(followShare), isShown: forPeople },
  { id: 'share-layout', Part: service(followShareLayout) },
  { id: 'share-pointing', Part: service(followPointing) },
  { id: 'android-volume', Part: service(hintAtAndroidVolume), isShown: forSenders },
  { id: 'phone-app', Part: lazyExtra(() => import('../phone-app/PhoneAppService')), isShown: isNativeApp },
  {
    id: 'android-audio',
    Part: lazyExtra(() => import('../phone-app/android/AndroidAudioService')),
    isShown: (role) =>
      forPeople(role) && (getNativePlatform() === 'android' || isAndroidUserAgent(navigator)),
  },
  { id: 'color-mode', Part: ColorMode, isShown: forPeople },
  { id: 'waiting-room', Part: service(followWaitingRoom), isShown: forManagers },
  { id: 'viewers', Part: service(startViewerListPoller), isShown: forManagers },
  { id: 'visit-focus', Part: service(focusVisitCall), isShown: ({ isVisitRoom }) => isVisitRoom },
  { id: 'arrivals', Part: service(followArrivals), isShown: forManagers },
  { id: 'visit', Part: service(reportVisitReady), isShown: (role) => role.isVisitRoom && forPeople(role) },
  { id: 'remote-controls', Part: service(registerStudioRemoteControlHandlers), isShown: forPeople },
  {
    id: 'engagement',
    Part: lazyExtra(() => import('../engagement/EngagementService')),
    isShown: (role) => forPeople(role) && !role.isGuest,
  },
  {
    id: 'intro',
    Part: lazyExtra(() => import('../intro/StudioIntro')),
    isShown: (role) => forPeople(role) && !!BUILD_ENV.JOIN_INTRO_URL && !shouldSkipJoinIntro(),
  },
  { id: 'breakouts', Part: lazyExtra(() => import('../breakouts/BreakoutsService')), isShown: forPeople },
  {
    id: 'preset',
    Part: lazyExtra(() => import('../session/preset/applyStartingPreset')),
    isShown: ({ isHost }) => isHost,
  },
  {
    id: 'recorder',
    Part: lazyExtra(() => import('../broadcast/recorder/RecorderService')),
    isShown: ({ isRecorder }) => isRecorder,
  },
  {
    id: 'recording',
    Part: lazyExtra(() => import('../broadcast/recording/RecordingService')),
    isShown: forManagers,
  },
  {
    id: 'streams',
    Part: lazyExtra(() => import('../broadcast/streams/StreamsService')),
    isShown: forStreamers,
  },
  { id: 'recording-sounds', Part: service(muteSoundsWhileRecording), isShown: forPeople },
  { id: 'whiteboard', Part: lazyExtra(() => import('../production/whiteboard/WhiteboardService')) },
  { id: 'captions', Part: CaptionServices, isShown: forPeople },
  { id: 'assistant', Part: service(followOxa) },
  { id: 'assistant-tools', Part: service(lendPageToOxa), isShown: forManagers },
  { id: 'chat', Part: ChatService, isShown: forPeople },
  {
    id: 'urgent-queries',
    Part: lazyExtra(() => import('../urgent-queries/UrgentQueriesService')),
    isShown: ({ isHost }) => isHost,
  },
  { id: 'elements', Part: lazyExtra(() => import('../elements/ElementsService')), isShown: forManagers },
  { id: 'chat-commands', Part: ChatCommands, isShown: ({ isHost }) => isHost },
  {
    id: 'questions',
    Part: lazyExtra(() => import('../panels/questions/QuestionsService')),
    isShown: forManagers,
  },
  {
    id: 'scene-transitions',
    Part: lazyExtra(() => import('../production/scenes/transitions/SceneAutoTransitions')),
    isShown: hasScenes,
  },
]
