import type { Studio } from '../state/Studio'
import { watch, watchAll } from '../state/watch'
import { stageElementsOf } from './StageElements'

/** A prompter that one of those who run the room opens does the same for the others, late comers too, until they close it. */
export function followSharedPrompter(studio: Studio, signal: AbortSignal): void {
  const { room, role } = studio
  const ask = ({ isDue }: { isDue: boolean }) => isDue && room.get().emitPrompterRequest()
  watch(room, ({ sharedPrompter }) => sharedPrompter, stageElementsOf(studio).showSharedPrompter, signal)
  watchAll(
    [room, role],
    () => ({ isDue: role.get().controlsStage && room.get().rosterIncludesSelf }),
    ask,
    signal,
  )
}
