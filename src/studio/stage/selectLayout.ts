import type { StageLayoutId } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { showToast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { ownViewOf } from './shownLayout'

/** Lays a layout over everybody's stage, or with null none; false when the room refuses. */
export async function shareLayout(studio: Studio, layoutId: StageLayoutId | null): Promise<boolean> {
  const { ok, error, superseded } = await studio.room.get().emitStageLayout(layoutId)
  if (!ok && !superseded)
    showToast({
      title: translate('Could not change the layout for everyone'),
      description: error,
      variant: 'destructive',
    })
  return ok
}

/** Picks a layout for this person, and for everybody where the room follows its hosts' choice; false when it refuses. */
export async function selectLayout(studio: Studio, layoutId: StageLayoutId): Promise<boolean> {
  const { stageLayout } = studio.room.get()
  const { controlsStage, isWebinarLike } = studio.role.get()
  ownViewOf(studio).patch({ choice: { layoutId, overVersion: stageLayout.version } })
  return controlsStage && (isWebinarLike || stageLayout.layoutId) ? shareLayout(studio, layoutId) : true
}
