import type { Studio } from '../state/Studio'
import { watch, watchAll } from '../state/watch'
import { stageElementsOf } from './StageElements'

/**
 * A prompter that one of those who run the room opens does the same for the others, until they close
 * it. Somebody who comes late, or whose connection was lost, asks for it.
 */
export function followSharedPrompter(studio: Studio, signal: AbortSignal): void {
  const { room, role } = studio
  const ask = ({ isDue }: { isDue: boolean }) => isDue && room.get().emitPrompterRequest()
  watch(room, ({ sharedPrompter }) => sharedPrompter, stageElementsOf(studio).showSharedPrompter, signal)
  const readFacts = () => {
    const { rosterIncludesSelf, isReconnecting } = room.get()
    return { isDue: role.get().controlsStage && rosterIncludesSelf && !isReconnecting }
  }
  watchAll([room, role], readFacts, ask, signal)
}
