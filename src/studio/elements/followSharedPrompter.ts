import type { Studio } from '../state/Studio'
import { watch, watchAll } from '../state/watch'
import { stageElementsOf } from './StageElements'

/**
 * A prompter that one of those who run the room opens does the same for the others, until they close
 * it. Somebody who comes late, or whose connection was lost, asks for it.
 */
export function followSharedPrompter(studio: Studio, signal: AbortSignal): void {
  const { room, role } = studio
  const { showSharedPrompter } = stageElementsOf(studio)
  let openedIn: string | undefined
  watch(
    room,
    ({ sharedPrompter }) => sharedPrompter,
    (shared) => {
      openedIn = room.get().liveSessionId
      showSharedPrompter(shared)
    },
    signal,
  )
  // Somebody who is made a host again gets the prompter back that was closed with their role.
  watch(
    role,
    ({ controlsStage }) => controlsStage,
    (isHost) => isHost && showSharedPrompter(room.get().sharedPrompter),
    signal,
  )
  const ask = ({ isDue }: { isDue: boolean }) => {
    const { sharedPrompter, liveSessionId, emitPrompterRequest } = room.get()
    // The room has forgotten the prompter of an earlier session, but somebody may still read from it.
    const isForgotten = sharedPrompter !== null && !!openedIn && openedIn !== liveSessionId
    if (isDue && !isForgotten) emitPrompterRequest()
  }
  const readFacts = () => {
    const { rosterIncludesSelf, isReconnecting } = room.get()
    return { isDue: role.get().controlsStage && rosterIncludesSelf && !isReconnecting }
  }
  watchAll([room, role], readFacts, ask, signal)
}
