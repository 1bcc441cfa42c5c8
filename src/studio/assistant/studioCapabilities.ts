/*
 * Gives the assistant her tools on a studio page. createStudioRoomTools builds a context whose
 * getters gather the room's facts and controls from five groups: people, look, elements, broadcast
 * and breakouts. Before an action, a preparation step loads the lists it depends on. The facts are
 * snapshots from the moment of reading, while the controls pass the work on to the studio's own
 * services. Where such a service gives no usable answer, the code here waits for an echo from the
 * room or turns a callback into a promise.
 */
import type { AnyRecord } from '@protocol/fields'
import { waitForCondition } from '@/assistant/live/room-tools/outcomes'
import { OxaRoomTools } from '@/assistant/live/room-tools/OxaRoomTools'
import type { NamedRecord, StudioCapabilities } from '@/assistant/live/room-tools/StudioCapabilities'
import { roomLimitOf } from '@/audience/breakouts/BreakoutHost'
import type { LibraryElement } from '@/elements/records/common/elementRecord'
import { resolveElementSaveFolder } from '@/elements/records/common/folderRules'
import { stageControls } from '@/elements/stage/stageControls'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/text'
import { isStreamActive } from '@/lib/streamPlatforms'
import { sceneOfStage } from '@/realtime/room/records/session/activeScene'
import { brandingOfChosenKit } from '@/stage/rules/branding/liveBranding'
import { breakoutCandidatesOf, breakoutHostOf } from '../breakouts/breakoutHostOf'
import { startCloudRecording, toggleRecordingPause } from '../broadcast/recording/recordingActions'
import { stopCloudRecording } from '../broadcast/recording/stop/stopCloudRecording'
import { streamsOf } from '../broadcast/streams/LiveStreams'
import { stageElementsOf } from '../elements/StageElements'
import { libraryOf } from '../elements/studioLibrary'
import { stopSharerOnStage } from '../media/share/othersShare'
import { peopleOf } from '../panels/people/peopleOf'
import { brandingOf } from '../production/branding/brandingOf'
import { hasScenes } from '../production/panel/productionFeatures'
import { scenesOf } from '../production/scenes/StudioScenes'
import { setMeetingLocked, setWaitingRoom } from '../session/admission/admission'
import { endMeetingForAll } from '../session/ending/endMeetingForAll'
import { endWebinar } from '../session/ending/endWebinar'
import { goLive, startStudioWebinar } from '../session/webinar/startWebinar'
import { isChoiceForAll, selectLayout } from '../stage/selectLayout'
import { choicesThatCount, ownViewOf, peopleLayout } from '../stage/shownLayout'
import type { Studio } from '../state/Studio'

/**
 * How long a change of brand may wait for its echo from the room.
 */
const BRAND_ECHO_WAIT_MS = 3_000
/** Actions that need the list of the room's elements. No other action waits for it. */
const ABOUT_ELEMENTS = /_(element|slide|media|wheel|poll)$/

/**
 * The list of waiting people and the role are copied when this runs, so a caller that needs newer
 * ones has to read the capabilities again.
 */
function peopleControls(studio: Studio) {
  const room = studio.room.get()
  const { waitingRoom } = studio
  const { isWebinarLike } = studio.role.get()
  return {
    isWebinarLike,
    isAudienceOnly: isWebinarLike,
    audienceFollowsLayout: isChoiceForAll(studio),
    sendToStage: (id) => room.emitGreenRoom(id, false),
    // The second argument tells the two directions apart: true is backstage, false is the stage.
    sendBackstage: (id) => room.emitGreenRoom(id, true),
    stopScreenShare: () => stopSharerOnStage(studio),
    setLaserDisabled: room.emitLaserPointerDisable,
    setWaitingRoom: (isOn) => setWaitingRoom(studio, isOn),
    setMeetingLocked: (isLocked) => setMeetingLocked(studio, isLocked),
    waiting: waitingRoom.store.get().waitingParticipants,
    admit: waitingRoom.admitParticipant,
    deny: waitingRoom.denyParticipant,
    async admitAll(ids) {
      const reply = await waitingRoom.admitAll(ids)
      // A failure, or a success without a count, goes back unchanged, because the sum below needs
      // a number.
      if (!reply.ok || reply.count === undefined) return reply
      // The room lets in everybody on the list who still waits, and answers how many they were.
      const notWaiting = (ids?.length ?? reply.count) - reply.count
      // With five ids of which three still waited, count is 3 and notWaiting is 2. Without ids,
      // notWaiting is 0. A count of 0 becomes a failure even if the room answered ok, so that the
      // assistant doesn't report a success that let nobody in.
      return reply.count > 0 ? { ...reply, notWaiting } : { ok: false, code: 'no_guests_waiting' }
    },
  } satisfies Partial<StudioCapabilities>
}

/**
 * The room doesn't answer a change of brand. It has taken the change when it tells everybody of it.
 */
function applyBrandKit(studio: Studio, kit: NamedRecord): Promise<boolean> {
  const branding = brandingOf(studio)
  // Kept from before the change, to be compared by identity below. If the same kit is chosen
  // again, its id matches at once, and only a new record shows that the room has answered.
  const before = studio.room.get().liveBrandKit
  const live = brandingOfChosenKit(kit, branding.current.get())
  branding.change(live)
  return waitForCondition(() => {
    const told = studio.room.get().liveBrandKit
    // Both halves are needed: a new record may come from somebody else's change of brand, and then
    // its id differs.
    return told !== before && told?.brandKitId === live.brandKitId
  }, BRAND_ECHO_WAIT_MS)
}

/**
 * Two scene ids are in play: the one the room names as active is reported as sceneId, while the
 * one sceneOfStage finds on the stage decides whether layouts can be chosen.
 */
function lookControls(studio: Studio) {
  const room = studio.room.get()
  const { activeSceneId, stageLayout: shared, liveBrandKit } = room
  const { activeSceneId: shownSceneId, activeLayout } = sceneOfStage(room)
  // Null for a role without scenes. The list of scenes is then empty, and applying one gives a
  // falsy answer.
  const scenes = hasScenes(studio.role.get()) ? scenesOf(studio) : null
  const hasScene = shownSceneId !== null
  const { choice } = choicesThatCount(ownViewOf(studio).get(), shared, studio.role.get())
  return {
    layout: peopleLayout({ hasScene, activeLayout, shared, choice }),
    // While a scene is on the stage, the call is refused with a reason and the layout isn't
    // touched.
    selectLayout: (layoutId) =>
      hasScene
        ? { ok: false, error: text('The live scene decides the layout.') }
        : selectLayout(studio, layoutId),
    scenes: scenes?.library.get().scenes ?? [],
    sceneId: activeSceneId,
    // Waits for the confirmation only if the scene was accepted; otherwise the falsy result is the
    // answer.
    applyScene: (id, scene) => scenes?.applyScene(id, scene) && scenes.confirmed(),
    brandKit: liveBrandKit,
    applyBrandKit: (kit) => applyBrandKit(studio, kit),
  } satisfies Partial<StudioCapabilities>
}

/**
 * Saves first and stages second. If the second step fails, the element stays in the library, and
 * the error says so, so that a retry needn't create it again.
 */
async function createElement(studio: Studio, element: { type: string; name: string; data: AnyRecord }) {
  const { store, elements, folders } = libraryOf(studio)
  const choice = { folders: store.get().folders, onCreateFolder: folders.create }
  // A rejected folder search becomes null, so that it ends in the same readable error as finding
  // no folder.
  const folderId = await resolveElementSaveFolder(choice).catch(() => null)
  if (!folderId) throw new Error('there is no element folder to save it in')
  const saved = await elements.create({ ...element, folder_id: folderId })
  if (!(await stageElementsOf(studio).activateAndConfirm(saved)))
    throw new Error("it is saved in the room's elements, but it didn't reach the stage")
  return saved
}

function elementControls(studio: Studio) {
  const stage = stageElementsOf(studio)
  // Entries marked isStaged are left out, except prompters. The result is keyed by type below, so
  // of two shown elements with the same type the later one is kept.
  const shown = stage.get().filter(({ element, isStaged }) => !isStaged || element.type === 'prompter')
  return {
    elements: libraryOf(studio).store.get().elements,
    // Private previews don't count as on stage; a prompter does.
    activeElements: Object.fromEntries(shown.map(({ element }) => [element.type, element])),
    activateElement: (element) => stage.activateAndConfirm(element as LibraryElement),
    deactivateElement: stage.deactivateElement,
    createElement: (element) => createElement(studio, element),
    controls: stageControls,
  } satisfies Partial<StudioCapabilities>
}

/**
 * The flags describe the moment of reading. Streams count as active while they are busy, even if
 * no destination is active yet.
 */
function broadcastControls(studio: Studio) {
  const { isLiveStreaming, snapshot } = studio.room.get()
  const streams = streamsOf(studio)
  const { streams: destinations, isBusy } = streams.get()
  return {
    isStartingRecording: studio.session.get().isRecordingStarting,
    startRecording: () => startCloudRecording(studio),
    stopRecording: () => stopCloudRecording(studio),
    pauseRecording: () => toggleRecordingPause(studio, 'pause'),
    resumeRecording: () => toggleRecordingPause(studio, 'resume'),
    isLive: isLiveStreaming,
    streamsActive: isBusy || destinations.some(isStreamActive),
    canGoLive: studio.role.get().sessionType === 'livestream',
    goLive: () => goLive(studio),
    stopLive: () => streams.stopLive(),
    webinarStarted: !!snapshot?.webinarLaunchedAt,
    startWebinar: () => startStudioWebinar(studio),
    endWebinar: () => endWebinar(studio),
    endMeetingForAll: () => endMeetingForAll(studio),
  } satisfies Partial<StudioCapabilities>
}

/**
 * The candidates come from the same filter as in the breakout dialog, so the assistant can place
 * the same people as a host can by hand.
 */
function breakoutControls(studio: Studio) {
  const room = studio.room.get()
  const host = breakoutHostOf(studio)
  return {
    breakoutPeople: breakoutCandidatesOf(peopleOf(studio).rows.get()),
    breakoutRoomLimit: roomLimitOf(room),
    startBreakouts: (plan) => host.handleStartBreakout(plan),
    endBreakouts: () => host.handleEndBreakout(),
    // Turns a callback into a promise: the room's confirmation settles it, or the refusal to send
    // does.
    breakoutBroadcast: (message) =>
      new Promise((answer) => {
        // A confirmation that lacks success counts as a failure.
        const confirm = ({ success = false, error }: { success?: boolean; error?: string }) =>
          answer({ success, error })
        // Nothing will confirm a message that wasn't sent, so the promise is answered here.
        if (!room.emitBreakoutBroadcastMessage(message, undefined, confirm)) answer(false)
      }),
  } satisfies Partial<StudioCapabilities>
}

/** The page's facts and controls as they are at this moment. */
const readStudioCapabilities = (
  studio: Studio,
  brandKits: readonly NamedRecord[] = [],
): StudioCapabilities => ({
  ...peopleControls(studio),
  ...lookControls(studio),
  ...elementControls(studio),
  ...broadcastControls(studio),
  ...breakoutControls(studio),
  brandKits,
})

/** The assistant's tools on this page. */
export function createStudioRoomTools(studio: Studio): OxaRoomTools {
  // Empty until an apply_brand_kit action fetches the kits. The getter below reads this variable
  // on each access, so it hands out the newest list.
  let brandKits: readonly NamedRecord[] = []
  const context = {
    get meeting() {
      return studio.room.get()
    },
    // Each access builds a fresh set of capabilities. Keeping the result over an await means
    // working with the older facts.
    get studio() {
      return readStudioCapabilities(studio, brandKits)
    },
    selfId: studio.entry.get().participantId,
  }
  // Loads what an action depends on; the action must wait for it, or it would look through stale
  // or empty lists.
  return new OxaRoomTools(context, async (action) => {
    const role = studio.role.get()
    // The order of the branches matters: show_element also matches ABOUT_ELEMENTS, and there it
    // would merely wait for the first load and miss elements made since. A guest's
    // apply_brand_kit, or switch_scene in a role without scenes, falls through and loads nothing.
    if (action === 'apply_brand_kit' && !role.isGuest)
      brandKits = await apiClient.entities.BrandKit.list<NamedRecord>()
    else if (action === 'switch_scene' && hasScenes(role)) await scenesOf(studio).library.loaded()
    // A colleague or the host's console may just have made what is to be shown.
    else if (action === 'show_element') await libraryOf(studio).store.reload()
    else if (ABOUT_ELEMENTS.test(action)) await libraryOf(studio).store.loaded()
  })
}
