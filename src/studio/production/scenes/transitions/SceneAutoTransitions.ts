import type { RoomParticipant, StageElement } from '@protocol/room/records'
import { stageScopeOfPerson } from '@/realtime/room/client/breakouts/breakoutChannel'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { transitionSeconds, type SceneTransitionRule } from '@/stage/rules/scenes/scene'
import { stageElementsOf } from '../../../elements/StageElements'
import { playbackAuthorityIn } from '../../../elements/studioStage'
import { service } from '../../../places/service'
import type { Studio } from '../../../state/Studio'
import { watch, watchAll } from '../../../state/watch'
import { scenesOf } from '../StudioScenes'

/** The longest time that browsers accept for a timer. Longer ones run out at once. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

/** Scenes are for the main stage. A host who visits a breakout room sees the elements of that one. */
const isAtMainStage = ({ room }: Studio) => room.get().stageScope === ''

/** Calls back when an element has been taken off the stage, or shows that it is over. */
function awaitTakenOff(
  studio: Studio,
  elementId: string,
  { isOver, onEnd }: { isOver?: (element: StageElement) => boolean; onEnd: () => void },
  signal: AbortSignal,
): void {
  let wasShown = false
  const readStage = () => ({
    isMain: isAtMainStage(studio),
    element: studio.room.get().activeElements.find(({ id }) => id === elementId),
  })
  const follow = ({ isMain, element }: ReturnType<typeof readStage>) => {
    if (!isMain) return
    const isTakenOff = !element && wasShown
    wasShown = !!element
    if (isTakenOff || (element && isOver?.(element))) onEnd()
  }
  watchAll([studio.room], readStage, follow, signal)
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
  const stateOf = ({ data }: StageElement) => JSON.stringify([data._timerRuntime, data._videoRuntime])
  const stop = stage.ended.subscribe((element) => {
    if (isAtMainStage(studio)) ended.set(element.id, stateOf(element))
  })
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

/** Calls back when a video or a timer has run out, or a deck shows its last slide. */
function awaitEnd(studio: Studio, elementId: string, ends: Ends, onEnd: () => void, signal: AbortSignal) {
  if (ends.take(elementId)) return onEnd()
  const stage = stageElementsOf(studio)
  const stop = stage.ended.subscribe((element) => {
    if (element.id !== elementId || stage.find(element)?.isStaged || !isAtMainStage(studio)) return
    ends.take(elementId)
    onEnd()
  })
  signal.addEventListener('abort', stop)
}

function awaitTrigger(
  studio: Studio,
  { rule, ends, since }: { rule: SceneTransitionRule; ends: Ends; since: number },
  onMet: () => void,
  signal: AbortSignal,
) {
  const { element_id: elementId } = rule.trigger_data
  if (rule.trigger_type === 'time') {
    const left = since + transitionSeconds(rule) * 1000 - getServerNow()
    const timer = setTimeout(onMet, Math.min(left, LONGEST_WAIT_MS))
    signal.addEventListener('abort', () => clearTimeout(timer))
  } else if (elementId && rule.trigger_type === 'poll_end') {
    const isOver = ({ data }: StageElement) => data.status === 'closed'
    awaitTakenOff(studio, elementId, { isOver, onEnd: onMet }, signal)
  } else if (elementId && rule.trigger_type === 'presentation_end') {
    // People are to see the last slide, until its presenter ends the deck.
    let isComplete = false
    awaitEnd(studio, elementId, ends, () => (isComplete = true), signal)
    awaitTakenOff(studio, elementId, { onEnd: () => isComplete && onMet() }, signal)
  } else if (elementId) awaitEnd(studio, elementId, ends, onMet, signal)
}

/**
 * Whose page moves the show on; null while all hosts are in breakout rooms, or this page is cut off.
 * Hosts who are guests have no account, and so no scenes.
 */
function moverIn(room: MeetingStateValue): string | null {
  const canMoveOn = (person: RoomParticipant) =>
    person.accountUserId !== null && stageScopeOfPerson(room.breakoutSession, person) === ''
  return room.isReconnecting ? null : playbackAuthorityIn(room, canMoveOn)
}

/**
 * Shows the next scene when the rule of the present one says so. The pages of all hosts wait for
 * that, but only one of them acts.
 */
export function runSceneTransitions(studio: Studio, signal: AbortSignal): void {
  const { library, applyScene } = scenesOf(studio)
  const readScene = () => library.find(studio.room.get().activeSceneId)
  const ends = rememberEnds(studio, signal)
  let waiting = new AbortController()
  let knownSceneId: string | undefined
  signal.addEventListener('abort', () => waiting.abort())

  function waitAnew() {
    waiting.abort()
    const own = (waiting = new AbortController())
    const scene = readScene()
    // A reload does not start a scene's time anew, but an edit of its rule does.
    const since = scene?.id === knownSceneId ? null : studio.room.get().activeSceneSince
    knownSceneId = scene?.id
    const rule = scene?.scheduled_transition
    if (!rule?.enabled || !rule.next_scene_id) return
    const moveOn = () => {
      const room = studio.room.get()
      if (own.signal.aborted || !moverIn(room)) return
      own.abort()
      if (moverIn(room) === room.participantId)
        applyScene(rule.next_scene_id, undefined, { transition: rule.transition_style })
    }
    // Waits while nobody can move the show on. The room first tells its other listeners of a change.
    const moveOnSoon = () => watch(studio.room, moverIn, () => queueMicrotask(moveOn), own.signal)
    awaitTrigger(studio, { rule, ends, since: since ?? getServerNow() }, moveOnSoon, own.signal)
  }

  const readFacts = () => ({
    sceneId: studio.room.get().activeSceneId,
    rule: JSON.stringify(readScene()?.scheduled_transition),
  })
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
