import type { SharedStageLayout, StageLayoutId } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { ownViewOf } from './shownLayout'

type Layouts = Partial<Pick<SharedStageLayout, 'layoutId' | 'shareLayoutId'>>

/** Sets the layouts for everybody. Null lets people choose their own. False if the room refuses. */
async function shareLayouts(studio: Studio, layouts: Layouts): Promise<boolean> {
  const { ok, error, superseded } = await studio.room.get().emitStageLayout(layouts)
  if (!ok && !superseded)
    toast.error(translate('Could not change the layout for everyone'), { description: error })
  return ok
}

/**
 * Gives everybody this host's layout, also for shared screens. Null lets people choose their own.
 */
export function shareLayout(studio: Studio, layoutId: StageLayoutId | null): Promise<boolean> {
  const { shareChoice } = ownViewOf(studio).get()
  return shareLayouts(studio, { layoutId, shareLayoutId: (layoutId && shareChoice?.layoutId) || null })
}

/** Whether this person's choice is everybody's. */
export function isChoiceForAll({ room, role }: Studio): boolean {
  const { controlsStage, isWebinarLike } = role.get()
  return controlsStage && (isWebinarLike || room.get().stageLayout.layoutId !== null)
}

/** Picks a layout for this person, and for everybody where the room follows its hosts' choice; false when it refuses. */
export async function selectLayout(studio: Studio, layoutId: StageLayoutId): Promise<boolean> {
  const { stageLayout } = studio.room.get()
  ownViewOf(studio).patch({ choice: { layoutId, overVersion: stageLayout.version } })
  return isChoiceForAll(studio) ? shareLayouts(studio, { layoutId }) : true
}

/** The same for how a shared screen stands beside the people. */
export async function selectShareLayout(studio: Studio, layoutId: string): Promise<boolean> {
  const { shareLayoutVersion = 0 } = studio.room.get().stageLayout
  ownViewOf(studio).patch({ shareChoice: { layoutId, overVersion: shareLayoutVersion } })
  return isChoiceForAll(studio) ? shareLayouts(studio, { shareLayoutId: layoutId }) : true
}
