/*
 * Lists the parts that run in the background as entries of an id, a component and, for some, an
 * isShown test of the role. Plain functions go through service(), which runs them in an effect
 * with the studio and a signal that aborts on unmount, so a function listed here has to tie its
 * listeners and timers to that signal. Parts behind afterJoining or lazyExtra are handed over as
 * import functions, so this module doesn't import their code statically. The `unless` predicates
 * read the meeting state and name what should not wait for the join, such as a share already
 * running when the person enters. An entry without isShown sets no condition on the role.
 */
import { isAndroidUserAgent } from '@/entry/prejoin/entryRules'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { shouldSkipJoinIntro } from '@/lib/platform/phoneLayout'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { followOxa, lendPageToOxa } from '../assistant/oxaOf'
import { muteSoundsWhileRecording } from '../broadcast/recording/muteSoundsWhileRecording'
import { CaptionServices } from '../captions/CaptionPlaces'
import { followMediaAccess } from '../media/access/followMediaAccess'
import { DeviceSettings } from '../media/devices/DeviceSettings'
import { followDevices } from '../media/followDevices'
import { followPushToTalk } from '../media/pushToTalk'
import { followShareLayout } from '../media/share/shareLayout'
import { followPurchases } from '../notices/purchases'
import { readOutRoom } from '../notices/readOutRoom'
import { tellOfCoHosting } from '../notices/tellOfCoHosting'
import { tellOfPausedLots } from '../notices/tellOfPausedLots'
import { ColorMode } from '../page/ColorMode'
import { hintAtAndroidVolume, keepPageLive } from '../page/keepPageLive'
import { startViewerListPoller } from '../panels/people/webinarViewers'
import { hasScenes } from '../production/panel/productionFeatures'
import { registerStudioRemoteControlHandlers } from '../remote-controls/registerStudioRemoteControlHandlers'
import { afterJoining } from './afterJoining'
import { forDoorkeepers, forManagers, forPeople, forSenders, forStreamers } from './audiences'
import { fetchAhead } from './loadAhead'
import type { SlotEntry } from './Place'
import { service } from './service'
import { hasBreakouts, hasShare, hasWhiteboard, isPutOut } from './wanted'

/**
 * What runs in the background as long as the page stands, also behind its full-page screens and for the recorder.
 * A part draws nothing: `service(follow)` makes one of a plain function.
 */
export const SERVICES: readonly SlotEntry[] = [
  { id: 'live-page', Part: service(keepPageLive) },
  { id: 'runtime', Part: afterJoining(() => import('../runtime/RuntimeServices')) },
  { id: 'screen-on', Part: afterJoining(() => import('../page/ScreenOnService')) },
  { id: 'load-ahead', Part: service(fetchAhead) },
  { id: 'media-access', Part: service(followMediaAccess) },
  {
    id: 'session-end',
    Part: afterJoining(() => import('../session/routing/followSessionEnd'), { unless: isPutOut }),
    isShown: forPeople,
  },
  { id: 'read-out', Part: service(readOutRoom), isShown: forPeople },
  { id: 'device-settings', Part: DeviceSettings, isShown: forPeople },
  {
    id: 'device-choices',
    Part: afterJoining(() => import('../media/devices/DeviceChoices')),
    isShown: forPeople,
  },
  { id: 'devices', Part: service(followDevices), isShown: forPeople },
  {
    id: 'device-health',
    Part: afterJoining(() => import('../device-health/DeviceHealth')),
    isShown: forPeople,
  },
  { id: 'push-to-talk', Part: service(followPushToTalk), isShown: forSenders },
  { id: 'share', Part: afterJoining(() => import('../media/share/ShareService')), isShown: forPeople },
  { id: 'share-layout', Part: service(followShareLayout) },
  {
    id: 'share-pointing',
    Part: afterJoining(() => import('../media/share/pointing/PointingService'), { unless: hasShare }),
  },
  { id: 'android-volume', Part: service(hintAtAndroidVolume), isShown: forSenders },
  { id: 'phone-app', Part: lazyExtra(() => import('../phone-app/PhoneAppService')), isShown: isNativeApp },
  {
    id: 'android-audio',
    Part: lazyExtra(() => import('../phone-app/android/AndroidAudioService')),
    // Two signs of Android count: the native platform, and the browser's user agent for a page
    // opened outside the app. The parentheses matter: without them the user agent alone would be
    // enough, and a role that forPeople refuses would get this part too.
    isShown: (role) =>
      forPeople(role) && (getNativePlatform() === 'android' || isAndroidUserAgent(navigator)),
  },
  { id: 'color-mode', Part: ColorMode, isShown: forPeople },
  {
    id: 'waiting-room',
    Part: afterJoining(() => import('../session/admission/WaitingRoomService')),
    isShown: forDoorkeepers,
  },
  { id: 'viewers', Part: service(startViewerListPoller), isShown: forManagers },
  {
    id: 'visit-focus',
    Part: lazyExtra(() => import('../page/focusVisitCall')),
    // The kind of room alone decides here. Unlike the `visit` entry below, this one doesn't ask
    // forPeople, so a role that forPeople refuses still gets it in a visit room.
    isShown: ({ isVisitRoom }) => isVisitRoom,
  },
  {
    id: 'visit',
    Part: lazyExtra(() => import('../media/access/reportVisitReady')),
    // Both tests have to hold: the room is a visit room and the role passes forPeople. The role
    // stays whole instead of being destructured because forPeople takes it as its argument.
    isShown: (role) => role.isVisitRoom && forPeople(role),
  },
  { id: 'purchases', Part: service(followPurchases), isShown: forManagers },
  { id: 'paused-lots', Part: service(tellOfPausedLots), isShown: forManagers },
  { id: 'co-hosting', Part: service(tellOfCoHosting), isShown: forPeople },
  { id: 'remote-controls', Part: service(registerStudioRemoteControlHandlers), isShown: forPeople },
  {
    id: 'engagement',
    Part: afterJoining(() => import('../engagement/EngagementService')),
    // Guests are left out on top of the forPeople test, so a guest who gets the neighbouring
    // forPeople entries still doesn't get this one.
    isShown: (role) => forPeople(role) && !role.isGuest,
  },
  {
    id: 'intro',
    Part: lazyExtra(() => import('../intro/StudioIntro')),
    // Three conditions, checked from left to right. The `!!` turns the address into a boolean, so
    // a build with an unset or empty JOIN_INTRO_URL has no intro for anybody. shouldSkipJoinIntro
    // is called when the test runs, not when this module loads, and only after the first two have
    // passed.
    isShown: (role) => forPeople(role) && !!BUILD_ENV.JOIN_INTRO_URL && !shouldSkipJoinIntro(),
  },
  {
    id: 'breakouts',
    Part: afterJoining(() => import('../breakouts/BreakoutsService'), { unless: hasBreakouts }),
    isShown: forPeople,
  },
  {
    id: 'preset',
    Part: afterJoining(() => import('../session/preset/applyStartingPreset')),
    // The test reads the host flag and not forManagers, so somebody who manages the room without
    // being its host doesn't run this part.
    isShown: ({ isHost }) => isHost,
  },
  {
    id: 'recorder',
    Part: lazyExtra(() => import('../broadcast/recorder/RecorderService')),
    // Only the recorder's own role gets this part. It uses lazyExtra where the `recording` entry
    // below uses afterJoining, so no wait for the join is asked for here.
    isShown: ({ isRecorder }) => isRecorder,
  },
  {
    id: 'recording',
    Part: afterJoining(() => import('../broadcast/recording/RecordingService')),
    isShown: forManagers,
  },
  {
    id: 'streams',
    Part: afterJoining(() => import('../broadcast/streams/StreamsService')),
    isShown: forStreamers,
  },
  { id: 'recording-sounds', Part: service(muteSoundsWhileRecording), isShown: forPeople },
  {
    id: 'whiteboard',
    Part: afterJoining(() => import('../production/whiteboard/WhiteboardService'), { unless: hasWhiteboard }),
  },
  { id: 'captions', Part: CaptionServices, isShown: forPeople },
  { id: 'assistant', Part: service(followOxa) },
  { id: 'assistant-tools', Part: service(lendPageToOxa), isShown: forManagers },
  { id: 'chat', Part: afterJoining(() => import('../panels/chat/ChatService')), isShown: forPeople },
  {
    id: 'urgent-queries',
    Part: afterJoining(() => import('../urgent-queries/UrgentQueriesService')),
    // Tied to the host flag alone; passing forManagers, as the `elements` entry below requires, is
    // neither needed nor enough.
    isShown: ({ isHost }) => isHost,
  },
  { id: 'elements', Part: afterJoining(() => import('../elements/ElementsService')), isShown: forManagers },
  {
    id: 'chat-commands',
    Part: afterJoining(() => import('../panels/chat/ChatCommands')),
    // The `chat` entry above is for everybody who passes forPeople, while the commands are a
    // separate part for the host. Removing this entry leaves that one untouched.
    isShown: ({ isHost }) => isHost,
  },
  {
    id: 'questions',
    Part: afterJoining(() => import('../panels/questions/QuestionsService')),
    isShown: forManagers,
  },
  {
    id: 'scene-transitions',
    Part: afterJoining(() => import('../production/scenes/transitions/SceneAutoTransitions')),
    isShown: hasScenes,
  },
]
