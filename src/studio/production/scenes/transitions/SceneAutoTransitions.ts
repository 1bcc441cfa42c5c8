import { transitionSeconds, type SceneTransitionRule } from '@/stage/rules/scenes/scene'
import { stageElementsOf } from '../../../elements/StageElements'
import { playbackAuthorityIn } from '../../../elements/studioStage'
import { service } from '../../../places/service'
import type { Studio } from '../../../state/Studio'
import { watch, watchAll } from '../../../state/watch'
import { scenesOf } from '../StudioScenes'

/** Browsers end a longer wait at once. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

/** A poll ends when it says so, or when the host takes it off the stage. */
function awaitPollEnd(studio: Studio, pollId: string, onEnd: () => void, signal: AbortSignal): void {
  let wasShown = false
  watch(
    studio.room,
    ({ activeElements }) => activeElements.find(({ id }) => id === pollId),
    (poll) => {
      const hasEnded = poll ? poll.data.status === 'closed' : wasShown
      wasShown = !!poll
      if (hasEnded) onEnd()
    },
    signal,
  )
}

function awaitTrigger(studio: Studio, rule: SceneTransitionRule, onMet: () => void, signal: AbortSignal) {
  const { element_id: elementId } = rule.trigger_data
  if (rule.trigger_type === 'time') {
    const timer = setTimeout(onMet, Math.min(transitionSeconds(rule) * 1000, LONGEST_WAIT_MS))
    signal.addEventListener('abort', () => clearTimeout(timer))
  } else if (elementId && rule.trigger_type === 'poll_end') {
    awaitPollEnd(studio, elementId, onMet, signal)
  } else {
    const stage = stageElementsOf(studio)
    const stop = stage.ended.subscribe((element) => {
      if (element.id === elementId && !stage.find(element)?.isStaged) onMet()
    })
    signal.addEventListener('abort', stop)
  }
}

/** Moves on from the scene on screen when its rule says so. Every manager's page waits, and one of them acts. */
export function runSceneTransitions(studio: Studio, signal: AbortSignal): void {
  const { library, applyScene } = scenesOf(studio)
  const readRule = () => library.find(studio.room.get().activeSceneId)?.scheduled_transition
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
      if (playbackAuthorityIn(room) === room.participantId)
        applyScene(rule.next_scene_id, undefined, { transition: rule.transition_style })
    }
    // Not inside the room's own notice of a change.
    awaitTrigger(studio, rule, () => queueMicrotask(moveOn), own.signal)
  }

  const readFacts = () => ({ sceneId: studio.room.get().activeSceneId, rule: JSON.stringify(readRule()) })
  watchAll([studio.room, library], readFacts, waitAnew, signal)
  // A colleague may have made or changed the scene that comes on.
  watch(
    studio.room,
    ({ activeSceneId }) => activeSceneId,
    () => void library.reload(),
    signal,
  )
}

export default service(runSceneTransitions)
