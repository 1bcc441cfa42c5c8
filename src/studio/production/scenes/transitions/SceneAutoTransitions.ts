import type { RoomParticipant, StageElement } from '@protocol/room/records'
import { transitionSeconds, type SceneTransitionRule } from '@/stage/rules/scenes/scene'
import { stageElementsOf } from '../../../elements/StageElements'
import { playbackAuthorityIn } from '../../../elements/studioStage'
import { service } from '../../../places/service'
import type { Studio } from '../../../state/Studio'
import { watch, watchAll } from '../../../state/watch'
import { scenesOf } from '../StudioScenes'

/** The longest time that browsers accept for a timer. Longer ones run out at once. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

/** A poll ends when it says so, or when the host takes it off the stage. */
function awaitPollEnd(studio: Studio, pollId: string, onEnd: () => void, signal: AbortSignal): void {
  let wasShown = false
  watch(
    studio.room,
    ({ activeElements }) => activeElements.find(({ id }) => id === pollId),
    (poll) => {
      const isClosed = poll?.data.status === 'closed'
      const isTakenOff = !poll && wasShown
      wasShown = !!poll
      if (isClosed || isTakenOff) onEnd()
    },
    signal,
  )
}

/** Each end moves the show on once. */
interface Ends {
  /**
   * Returns whether this element has ended and is still on stage as it was then. Each end counts
   * only once.
   */
  take: (elementId: string) => boolean
}

/** Remembers what has run out: a scene may come after the video or timer that it waits for. */
function rememberEnds(studio: Studio, signal: AbortSignal): Ends {
  const stage = stageElementsOf(studio)
  const ended = new Map<string, string>()
  const stateOf = ({ data }: StageElement) =>
    JSON.stringify([data._timerRuntime, data._videoRuntime, data._presentationRuntime])
  const stop = stage.ended.subscribe((element) => void ended.set(element.id, stateOf(element)))
  signal.addEventListener('abort', stop)
  return {
    take(elementId) {
      const endedAs = ended.get(elementId)
      ended.delete(elementId)
      return stage
        .get()
        .some(
          ({ element, isStaged }) => !isStaged && element.id === elementId && stateOf(element) === endedAs,
        )
    },
  }
}

function awaitTrigger(
  studio: Studio,
  rule: SceneTransitionRule,
  ends: Ends,
  onMet: () => void,
  signal: AbortSignal,
) {
  const { element_id: elementId } = rule.trigger_data
  if (rule.trigger_type === 'time') {
    const timer = setTimeout(onMet, Math.min(transitionSeconds(rule) * 1000, LONGEST_WAIT_MS))
    signal.addEventListener('abort', () => clearTimeout(timer))
  } else if (elementId && rule.trigger_type === 'poll_end') {
    awaitPollEnd(studio, elementId, onMet, signal)
  } else if (elementId) {
    if (ends.take(elementId)) return onMet()
    const stage = stageElementsOf(studio)
    const stop = stage.ended.subscribe((element) => {
      if (element.id !== elementId || stage.find(element)?.isStaged) return
      ends.take(elementId)
      onMet()
    })
    signal.addEventListener('abort', stop)
  }
}

/** Hosts who are guests have no account, and so no scenes. */
const hasScenesToo = ({ accountUserId }: RoomParticipant) => accountUserId !== null

/**
 * Shows the next scene when the rule of the present one says so. The pages of all hosts wait for
 * that, but only one of them acts.
 */
export function runSceneTransitions(studio: Studio, signal: AbortSignal): void {
  const { library, applyScene } = scenesOf(studio)
  const readRule = () => library.find(studio.room.get().activeSceneId)?.scheduled_transition
  const ends = rememberEnds(studio, signal)
  let waiting = new AbortController()
  signal.addEventListener('abort', () => waiting.abort())

  function waitAnew() {
    waiting.abort()
    const own = (waiting = new AbortController())
    const rule = readRule()
    if (!rule?.enabled || !rule.next_scene_id) return
    const moveOn = () => {
      if (own.signal.aborted) return
      own.abort()
      const room = studio.room.get()
      if (playbackAuthorityIn(room, hasScenesToo) === room.participantId)
        applyScene(rule.next_scene_id, undefined, { transition: rule.transition_style })
    }
    // Waits until the room has finished telling its listeners of the change.
    awaitTrigger(studio, rule, ends, () => queueMicrotask(moveOn), own.signal)
  }

  const readFacts = () => ({ sceneId: studio.room.get().activeSceneId, rule: JSON.stringify(readRule()) })
  watchAll([studio.room, library], readFacts, waitAnew, signal)
  // Another host may have created or changed the scene that now begins.
  watch(
    studio.room,
    ({ activeSceneId }) => activeSceneId,
    () => void library.reload(),
    signal,
  )
}

export default service(runSceneTransitions)
