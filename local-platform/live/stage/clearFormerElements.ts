import { isDeepStrictEqual } from 'node:util'
import { STREAM_OVERLAYS_ELEMENT_TYPE } from '@protocol/elementViews'
import { listOf, numberOf, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { pauseRuns } from '../../commerce/auctions/auctionRuns'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { currentHandoffOf, listPatients } from '../clinic/handoffs'
import type { LivePlatform } from '../live'
import { isOfCompany } from '../people/companies'
import { personAt } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { emptySurface, type RoomState } from '../rooms/roomState'
import { showOnStage, takeOffStage } from './changeStage'
import { showScene } from './sceneHandlers'
import { setShare } from './screenShares'

/**
 * What asks every patient the same, without the answers of the one before. Everything else may be
 * about that one: findings, advice, a link to results, an amount to pay.
 */
const FOR_EVERY_PATIENT = ['poll', 'spin_wheel', 'lead_capture']

interface Stay {
  cameAt: number
  /** Somebody who is still there counts as Infinity. */
  leftAt: number
}

/** When each of the earlier patients has come and left. */
function listFormerStays({ platform }: LivePlatform, room: LiveRoom, state: RoomState): Stay[] {
  const specialist = personAt(state, currentHandoffOf(platform, room)?.claim?.participantId)
  const former = Object.entries(state.attendance).filter(
    ([person, { isHostOf }]) => !isHostOf && person !== specialist && !isOfCompany(state, person),
  )
  return former.map(([, { stays }]) => ({
    cameAt: stays[0]?.from.at ?? Infinity,
    leftAt: stays.at(-1)?.to?.at ?? Infinity,
  }))
}

/**
 * Whether an element on stage was written while an earlier patient was there: it may hold their own
 * question. What the doctor has shown again since is for the next one.
 */
function isWrittenFor(
  { platform }: LivePlatform,
  { id, _shownAt = 0 }: StageElement,
  former: readonly Stay[],
): boolean {
  const record = platform.records.of(ELEMENTS).get(id)
  const writtenAt = record ? Date.parse(record.updatedAt) : NaN
  return former.some(({ cameAt, leftAt }) => cameAt <= writtenAt && writtenAt <= leftAt && _shownAt <= leftAt)
}

/**
 * Whether all who are there now have met one who has left, as a family does. One of them may be
 * signing the contract on stage.
 */
function haveMetFormer({ platform }: LivePlatform, room: LiveRoom, former: readonly Stay[]): boolean {
  const present = listPatients(platform, room)
  const hasMet = ({ cameAt = 0 }: Participant) =>
    former.some(({ leftAt }) => cameAt < leftAt && leftAt < Infinity)
  return present.length > 0 && present.every(hasMet)
}

const overlaysIn = (element?: StageElement) => listOf(element?.data.overlays).map(recordOf)

/** Notes in each overlay since when it is as it is now. All overlays of a room are one element. */
export function datedOverlays(
  shown: StageElement | undefined,
  sent: StageElement,
  now: number,
): StageElement {
  const known = new Map(overlaysIn(shown).map((overlay) => [overlay.id, overlay]))
  const overlays = overlaysIn(sent).map(({ _since, ...overlay }) => {
    const { _since: before, ...same } = known.get(overlay.id) ?? {}
    return { ...overlay, _since: (isDeepStrictEqual(same, overlay) && before) || now }
  })
  return { ...sent, data: { ...sent.data, overlays } }
}

/** Whether something was shown to earlier patients, by the time at which it came on stage. */
type WasSeen = (shownAt?: number | null) => boolean

/** The overlays with those hidden that earlier patients have seen: the doctor can show them again. */
function withoutFormerOverlays(element: StageElement, wasSeen: WasSeen): StageElement {
  const overlays = overlaysIn(element).map((overlay) =>
    wasSeen(numberOf(overlay._since)) ? { ...overlay, isVisible: false } : overlay,
  )
  return { ...element, data: { ...element.data, overlays } }
}

/** Takes the words off a scene that earlier patients have seen, such as a name in a lower third. */
function clearFormerScene(room: LiveRoom, state: RoomState, wasSeen: WasSeen) {
  const { activeSceneId, activeSceneSince, activeLayout, activeSceneBackgroundUrl } = state
  const wordless = state.activeSceneCanvasItems.filter((item) => {
    const { text, title } = recordOf(item)
    return !text && !title
  })
  if (wordless.length === state.activeSceneCanvasItems.length || !wasSeen(activeSceneSince)) return
  const scene = { activeSceneId, activeSceneSince, activeLayout, activeSceneBackgroundUrl }
  showScene(room, state, { ...scene, activeSceneCanvasItems: wordless })
}

/**
 * Takes off the stage what earlier patients were shown, also on the doctor's shared screen. What the
 * doctor has put there since is for the next one. `patientSince` is as `formerPatientSince` says.
 */
export function clearFormerElements(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  patientSince: number,
) {
  const former = listFormerStays(live, room, state)
  const wasSeen: WasSeen = (shownAt) => {
    const at = shownAt ?? 0
    return patientSince <= at && former.some(({ leftAt }) => at <= leftAt)
  }
  const isForFamily = haveMetFormer(live, room, former)
  const mayStay = (element: StageElement) =>
    (FOR_EVERY_PATIENT.includes(element.type) && !isWrittenFor(live, element, former)) ||
    (element.type === 'contract' && isForFamily)
  clearFormerScene(room, state, wasSeen)
  for (const [scope, stage] of Object.entries(state.stages)) {
    const on = { scope, stage }
    for (const element of stage.elements) {
      const { id, type, _shownAt } = element
      if (type === STREAM_OVERLAYS_ELEMENT_TYPE)
        showOnStage(room, on, withoutFormerOverlays(element, wasSeen))
      else if (!mayStay(element) && wasSeen(_shownAt)) {
        takeOffStage(room, on, (one) => one.id === id, { elementId: id })
        pauseRuns({ live, room, state }, [element])
      }
    }
    const { isSharing, presenterId, startedAt } = stage.screenShare
    if (isSharing && wasSeen(startedAt) && !isOfCompany(state, personAt(state, presenterId ?? undefined)))
      setShare(room, on, { ...emptySurface().screenShare, hasEndedForNext: true })
  }
}
