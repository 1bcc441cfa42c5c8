/*
 * Connects the room's elements with the rest of the session for as long as the service runs. It
 * takes expired talking points off the stage, follows the shared prompter and opens editors when
 * other features ask for them. The parts share one abort signal, which ends their watching and
 * undoes what they offered. Somebody who may not change the library gets only the first two parts.
 */
import { recordOf, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { hasPollCreator, OPEN_POLL_MODAL_EVENT } from '@/audience/questions/host/pollCreator'
import { getLiveElementDesign } from '@/elements/records/designed/liveElementDesign'
import { scheduleTalkingPointAutoHide } from '@/elements/records/designed/talkingPointTiming'
import { getServerNow, subscribeServerClock } from '@/realtime/room/socket/serverClock'
import { shareOf } from '../media/share/StudioShare'
import { service } from '../places/service'
import { startingPresetId, startingPresetOf } from '../session/preset/startingPreset'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'
import { followSharedPrompter } from './followSharedPrompter'
import { librarySurfaceOf, mayChangeLibrary } from './librarySurface'
import { stageElementsOf } from './StageElements'

/**
 * Picks what the timer needs. With no point it returns undefined, and spreading that into the
 * options below adds nothing.
 */
const timingOf = (point: StageElement | undefined) =>
  point && {
    id: point.id,
    type: point.type,
    autoHideMs: point.data.auto_hide_ms,
    startedAt: getLiveElementDesign(point)?.startedAt,
  }

/**
 * Removes a designed talking point from the room's stage when its time is up. (Each page also hides
 * it by itself.) A private preview stays.
 */
function takeOffTalkingPoints(studio: Studio, signal: AbortSignal): void {
  const stage = stageElementsOf(studio)
  // A function and not a value, so that the watch and the timer both read the stage as it is at
  // that moment.
  const current = () =>
    stage.get().find(({ element, isStaged }) => element.type === 'talking_point' && !isStaged)?.element
  let cancel = () => {}
  const schedule = (point: StageElement | undefined) => {
    // Ends the timer of the previous point first, so no more than one is pending.
    cancel()
    cancel = scheduleTalkingPointAutoHide({
      ...timingOf(point),
      now: getServerNow,
      subscribeClock: subscribeServerClock,
      getCurrent: () => timingOf(current()),
      // Reports whether the removal worked: 'removed' gives true, 'failed' gives false.
      onExpire: async (due) => (await stage.deactivateElement(due, { isOver: true })) !== 'failed',
    })
  }
  watch(stage, current, schedule, signal)
  // The arrow function looks cancel up at the time of the abort. Passing cancel itself would
  // register the empty first function and leave a later timer running.
  signal.addEventListener('abort', () => cancel())
}

/**
 * Lets other features open an element's editor: a question becomes a poll, and a video replaces a
 * screen share without sound.
 */
function offerEditors(studio: Studio, signal: AbortSignal): void {
  const { dialog, withheldKinds } = librarySurfaceOf(studio)
  const share = shareOf(studio).state
  const openPoll = (event: Event) => {
    // The detail of a window event has no known type, so the question is read from it through
    // recordOf and textOf.
    const question = textOf(recordOf((event as CustomEvent).detail).question)
    dialog.set({ name: 'edit', element: { type: 'poll', data: { question } } })
  }
  window.addEventListener(OPEN_POLL_MODAL_EVENT, openPoll, { signal })
  // Tells other features whether a poll can be made: as soon as 'poll' is withheld, the value
  // turns false.
  watch(withheldKinds, (kinds) => !kinds.includes('poll'), hasPollCreator.set, signal)
  share.patch({ addVideo: () => dialog.set({ name: 'edit', element: { type: 'video' }, autoLaunch: true }) })
  signal.addEventListener('abort', () => {
    // Ending the watch alone would leave the last value standing, and other features would go on
    // offering an editor that is gone.
    hasPollCreator.set(false)
    share.patch({ addVideo: null })
  })
}

/** A session whose preset or plan has polls switched off offers no new ones. */
function withholdPolls(studio: Studio, signal: AbortSignal): void {
  // Can only withhold: for false or undefined it does nothing, so the preset and the room's
  // controls cannot undo each other.
  const withhold = (isOff: boolean | undefined) =>
    isOff && librarySurfaceOf(studio).withheldKinds.set(['poll'])
  watch(studio.room, ({ hostControls }) => hostControls.pollsOff, withhold, signal)
  // Without a starting preset there is nothing to load. If loading fails, the preset withholds
  // nothing.
  if (!startingPresetId(studio)) return
  startingPresetOf(studio).then(
    (preset) => withhold(preset?.core_features.polls === false),
    () => undefined,
  )
}

export default service((studio, signal) => {
  takeOffTalkingPoints(studio, signal)
  followSharedPrompter(studio, signal)
  // What stands above this line runs for everybody, what follows only for those who may change the
  // library.
  if (!mayChangeLibrary(studio)) return
  offerEditors(studio, signal)
  withholdPolls(studio, signal)
})
