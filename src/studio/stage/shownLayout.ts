import type { SharedStageLayout, StageLayoutId } from '@protocol/room/records'
import { createLiveRecord } from '@/lib/live/Live'
import { normalizeStudioLayoutId } from '@/lib/studio/normalizeStudioLayoutId'
import { DEFAULT_SHARE_LAYOUT, isShareLayout } from '@/stage/rules/layouts/shareLayouts'
import { studioPart } from '../state/studioPart'
import type { StudioRole } from '../state/StudioRole'

/** How this person wants to see the stage. */
export interface OwnView {
  /**
   * The chosen layout, with the version of the room's shared layout at that time. A later version
   * replaces the choice.
   */
  choice: { layoutId: StageLayoutId; overVersion: number } | null
  /** The same for a shared screen. */
  shareChoice: { layoutId: string; overVersion: number } | null
  hideSelfView: boolean
  hideNoVideoParticipants: boolean
}

export const ownViewOf = studioPart(() =>
  createLiveRecord<OwnView>({
    choice: null,
    shareChoice: null,
    hideSelfView: false,
    hideNoVideoParticipants: false,
  }),
)

export interface LayoutFacts extends Pick<OwnView, 'choice' | 'shareChoice'> {
  /** What the recorder is told to show. */
  recorderLayout?: string
  hasScene: boolean
  /** The scene's layout, else the one that the session's type starts with. */
  activeLayout: string
  shared: Pick<SharedStageLayout, 'layoutId' | 'version' | 'shareLayoutId' | 'shareLayoutVersion'>
  isShareActive: boolean
}

/**
 * A person's choices, as far as they count. Whoever arranges the stage for an audience sees it as
 * the audience does, and not as they chose it for themselves or in the session before.
 */
export function choicesThatCount(
  { choice, shareChoice }: Pick<OwnView, 'choice' | 'shareChoice'>,
  shared: LayoutFacts['shared'],
  { controlsStage, isWebinarLike }: Pick<StudioRole, 'controlsStage' | 'isWebinarLike'>,
): Pick<OwnView, 'choice' | 'shareChoice'> {
  if (!controlsStage || !isWebinarLike) return { choice, shareChoice }
  return {
    choice: choice?.layoutId === shared.layoutId ? choice : null,
    shareChoice: shareChoice?.layoutId === shared.shareLayoutId ? shareChoice : null,
  }
}

/**
 * The layout without a shared screen: the scene's, or else the later one of the host's choice for
 * all and this person's own.
 */
export function peopleLayout({
  recorderLayout,
  hasScene,
  activeLayout,
  shared,
  choice,
}: Omit<LayoutFacts, 'shareChoice' | 'isShareActive'>): string {
  if (hasScene) return activeLayout
  const isOwnLater = choice !== null && (!shared.layoutId || choice.overVersion >= shared.version)
  const chosen = isOwnLater ? choice.layoutId : shared.layoutId
  return chosen ?? normalizeStudioLayoutId(recorderLayout) ?? activeLayout
}

/** The layout that the stage shows. During a share it keeps the shared screen in view. */
export function shownLayout(facts: LayoutFacts): string {
  const layout = peopleLayout(facts)
  if (!facts.isShareActive) return layout
  const { shareChoice } = facts
  const { shareLayoutId, shareLayoutVersion = 0 } = facts.shared
  if (shareChoice && (!shareLayoutId || shareChoice.overVersion >= shareLayoutVersion))
    return shareChoice.layoutId
  return shareLayoutId ?? (isShareLayout(layout) ? layout : DEFAULT_SHARE_LAYOUT)
}
