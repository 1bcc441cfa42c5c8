import { type ReactElement, type ReactNode, useCallback, useMemo, useState } from 'react'
import type { SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import { useStageDockRef } from '@/components/stage-docks/stageDocks'
import { useLive } from '@/lib/live/useLive'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { getSubscriptionBudget, type SubscriptionBudget } from '@/realtime/engine/subscriptions/budget'
import { contentRoom } from '../contentRoom'
import type { Box } from '../geometry/boxes'
import { usePhoneStage } from '../phoneStage'
import { readLiveBranding } from '../rules/branding/liveBranding'
import { normalizeSceneCanvasItems, type SceneCanvasItem } from '../rules/scenes/sceneCanvas'
import { type HostIdentity, resolveHostTileInfo } from '../rules/tiles/hostTile'
import { ShareView, type ShareViewOptions } from '../sharing/ShareView'
import {
  brandBackground,
  brandVariables,
  type StageSurroundings,
  StageSurroundingsContext,
} from '../tile/StageSurroundings'
import { ArrangedStage } from './ArrangedStage'
import type { StageScreen } from './arrangement/Arrangement'
import { EmptyStageMessage } from './EmptyStageMessage'
import { SceneBackground } from './plane/SceneBackground'
import { resolveStage, type StageFacts, type StageResolution } from './resolveStage'
import './stage.css'
import { useArrivalOrder } from './useArrivalOrder'
import { useSceneEntrance } from './useSceneEntrance'
import type { ReportVisibleVideos } from './visibleVideos'

type Resolved =
  | 'participants'
  | 'arrivals'
  | 'layout'
  | 'activeSpeakerId'
  | 'isScreenSharing'
  | 'isAudienceOnly'
type Hidden = 'hideSelfView' | 'hideNoVideoParticipants'
type HandedToTiles = 'speakerLevels' | 'onRenameSelfParticipant' | 'renderTileOverlay'

export interface MainStageProps
  extends Pick<StageFacts, Resolved | Hidden>, Pick<StageSurroundings, HandedToTiles>, ShareViewOptions {
  /** The room's brand and the active scene's boxes, as the room sent them. */
  branding?: unknown
  sceneCanvasItems?: unknown
  sceneBackgroundUrl?: string
  /** When the id changes, the new scene comes on in this style. */
  sceneId?: string | null
  sceneTransition?: SceneTransitionStyle
  brandHost?: HostIdentity
  settings?: { mirrorVideo?: boolean }
  /** The own camera before it is published; not shown while the settings preview has it. */
  localStream?: MediaStream | null
  settingsPreviewOwnsTrack?: boolean
  isRecorderMode?: boolean
  subscriptionBudget?: SubscriptionBudget
  onVisibleVideoUidsChange?: ReportVisibleVideos
  /** Each change puts the side pane back to its usual width. */
  paneRatioResetToken?: number
  /** The open whiteboard. */
  whiteboardSurface?: ReactElement | undefined
  /**
   * Given while a document lies over the stage. The tiles make room for it, and this hears where; null: nowhere, as on
   * small phones and beside a share or the whiteboard.
   */
  onDocumentPlaced?: (box: Box | null) => void
  /** What the layouts with a medium or a panel show. Without it they show the host alone. */
  mediaSurface?: ReactNode
  ctaPanel?: ReactNode
  commentPanel?: ReactNode
  /** Laid over the whole stage. */
  children?: ReactNode
}

function useStageScreen(isRecorderMode: boolean): StageScreen {
  const { isPhoneStage, isLow } = usePhoneStage()
  const isStacked = useMediaQuery('(max-width: 1023px)')
  return useMemo(
    () => ({
      isPhoneStage,
      isCompactPhone: isLow && !isRecorderMode,
      isStacked,
      isRecorderMode,
    }),
    [isPhoneStage, isLow, isStacked, isRecorderMode],
  )
}

function useSurroundings(
  props: MainStageProps,
  { isPhoneStage, isCompactPhone, isRecorderMode }: StageScreen,
) {
  const { speakerLevels, onRenameSelfParticipant, renderTileOverlay } = props
  const branding = useMemo(() => readLiveBranding(props.branding), [props.branding])
  useGoogleFonts([branding.font])
  const { hostAgoraUid, hostParticipantId, localIsHost } = resolveHostTileInfo(
    props.participants,
    props.brandHost,
  )
  const host = useMemo(
    () => ({ hostAgoraUid, hostParticipantId, localIsHost }),
    [hostAgoraUid, hostParticipantId, localIsHost],
  )
  const mirrorVideo = props.settings?.mirrorVideo !== false
  const localPreview = props.settingsPreviewOwnsTrack ? null : props.localStream?.getVideoTracks()[0]
  return useMemo((): StageSurroundings => {
    const screen = { isPhoneStage, isCompactPhone, isRecorderMode }
    return {
      ...screen,
      branding,
      host,
      mirrorVideo,
      localPreview,
      speakerLevels,
      onRenameSelfParticipant,
      renderTileOverlay,
    }
  }, [
    isPhoneStage,
    isCompactPhone,
    isRecorderMode,
    branding,
    host,
    mirrorVideo,
    localPreview,
    speakerLevels,
    onRenameSelfParticipant,
    renderTileOverlay,
  ])
}

/** What a deck's controls take under its slide. */
const DECK_BAR_PX = 84

/** What the whiteboard's head and its drawing tools take beside the sheet. */
const BOARD_TOOLS_PX = { phone: 110, other: 150 }

/** Only its box counts. */
const KEPT_PLACE = <></>

const placeSlides = (box: Box | null) => contentRoom.patch({ box })

/**
 * Finds a place beside the people: for slides on all screens, and for a document where enough of it can be read then. Slides
 * also take the place of a share or the whiteboard; in a scene they have only that.
 */
function useKeptPlace(
  { onDocumentPlaced }: MainStageProps,
  { isPhoneStage }: StageScreen,
  sceneItems: readonly SceneCanvasItem[],
) {
  const hasShareBox = sceneItems.some(({ type }) => type === 'screen_share')
  const isWanted = useLive(contentRoom, (room) => room.isWanted) && (hasShareBox || sceneItems.length === 0)
  const isTall = useMediaQuery('(min-height: 740px)')
  const tellDocument = isPhoneStage && !isTall ? undefined : onDocumentPlaced
  const tell = useCallback(
    (box: Box | null) => {
      tellDocument?.(box)
      placeSlides(box)
    },
    [tellDocument],
  )
  return {
    hasSlides: isWanted,
    isInScene: isWanted && hasShareBox && !tellDocument,
    onKeptPlace: isWanted || tellDocument ? tell : undefined,
    onOtherPlace: isWanted ? placeSlides : undefined,
  }
}

function contentOf(
  { stageKind, config, shareParticipant }: StageResolution,
  props: MainStageProps,
): ReactNode {
  if (shareParticipant) return <ShareView {...props} share={shareParticipant} />
  if (stageKind === 'WHITEBOARD') return props.whiteboardSurface ?? KEPT_PLACE
  if (stageKind === 'CTA_PANEL') return props.ctaPanel
  if (stageKind === 'COMMENT_PANEL') return props.commentPanel
  return config.media && stageKind !== 'SCENE' ? props.mediaSurface : null
}

/** Whatever can be seen in a smaller place, too, keeps clear of cards: the height of the controls that it needs there. */
function footOf(
  content: ReactNode,
  {
    shareParticipant,
    hasSlides,
    isPhoneStage,
  }: Partial<StageResolution> & { hasSlides: boolean; isPhoneStage: boolean },
  { whiteboardSurface }: MainStageProps,
): number | null {
  if (shareParticipant) return 0
  if (content === KEPT_PLACE) return hasSlides ? DECK_BAR_PX : null
  if (!content || content !== whiteboardSurface) return null
  return isPhoneStage ? BOARD_TOOLS_PX.phone : BOARD_TOOLS_PX.other
}

/** The stage of a room: people, a shared screen, a scene or the whiteboard, in the layout in force. It fills its box. */
export function MainStage({ children, ...props }: MainStageProps) {
  const { participants, activeSpeakerId = null } = props
  const byArrival = useArrivalOrder(participants)
  const screen = useStageScreen(!!props.isRecorderMode)
  const surroundings = useSurroundings(props, screen)
  const sceneItems = useMemo(
    () => normalizeSceneCanvasItems(props.sceneCanvasItems),
    [props.sceneCanvasItems],
  )
  const [pinnedId, setPinnedId] = useState<string | null>(null)
  const togglePin = useCallback((id: string) => setPinnedId((pinned) => (pinned === id ? null : id)), [])
  const [lastSpeakerId, setLastSpeakerId] = useState(activeSpeakerId)
  if (activeSpeakerId && activeSpeakerId !== lastSpeakerId) setLastSpeakerId(activeSpeakerId)

  const { hasSlides, isInScene, onKeptPlace, onOtherPlace } = useKeptPlace(props, screen, sceneItems)
  const resolution = resolveStage({
    ...props,
    participants: participants.toSorted(byArrival),
    host: surroundings.host,
    sceneItems,
    pinnedId,
    lastSpeakerId,
    whiteboardActive: !!(props.whiteboardSurface ?? (!isInScene && onKeptPlace)),
    isLivePhone: screen.isPhoneStage && !screen.isRecorderMode,
  })
  const isEmpty = resolution.stageKind === 'EMPTY'
  const [wasTaken, setWasTaken] = useState(!isEmpty)
  if (!isEmpty && !wasTaken) setWasTaken(true)
  const content = contentOf(resolution, props) ?? (isInScene ? KEPT_PLACE : null)
  const pictureFoot = footOf(content, { hasSlides, isPhoneStage: screen.isPhoneStage, ...resolution }, props)
  const backdropRef = useStageDockRef('backdrop')
  const stageRef = useSceneEntrance(props.sceneId, props.sceneTransition)
  return (
    <div
      ref={stageRef}
      data-stage-kind={resolution.stageKind}
      data-shows-content={content ? '' : undefined}
      data-still={screen.isRecorderMode ? '' : undefined}
      className="dark absolute inset-0 isolate overflow-hidden text-white"
      style={{ ...brandVariables(surroundings.branding), background: brandBackground(surroundings.branding) }}
    >
      <SceneBackground url={props.sceneBackgroundUrl} className="hv-under-tiles -z-10" />
      <div ref={backdropRef} className="hv-under-tiles absolute inset-0 -z-10" />
      <StageSurroundingsContext value={surroundings}>
        <ArrangedStage
          resolution={resolution}
          participants={participants}
          byArrival={byArrival}
          screen={screen}
          sceneItems={sceneItems}
          content={content}
          pictureFoot={pictureFoot}
          onContentPlaced={content === KEPT_PLACE ? onKeptPlace : onOtherPlace}
          budget={props.subscriptionBudget ?? getSubscriptionBudget()}
          pinnedId={pinnedId}
          paneRatioResetToken={props.paneRatioResetToken ?? 0}
          onPin={togglePin}
          onVisibleVideoUidsChange={props.onVisibleVideoUidsChange}
        />
        {isEmpty && <EmptyStageMessage wasTaken={wasTaken} />}
        {children}
      </StageSurroundingsContext>
    </div>
  )
}
