/*
 * Turns one RecordingFrame into stacked layers. Elements pass the dismissal filter and are then
 * keyed by type, so at most one of each type reaches the renderers in RECORDED_KINDS. Designer
 * elements are left to DesignedLayer, while the stream overlays read the unfiltered list. A
 * dismissal goes out through onDismiss and takes effect when the caller passes a new `dismissed`
 * list.
 */
import { useMemo, type ComponentType } from 'react'
import { isWebinarLikeSessionType } from '@protocol/roles'
import type { StageElement } from '@protocol/room/records'
import { PartBoundary } from '@/components/parts/PartBoundary'
import type { ElementRendererProps, ElementStage } from '@/elements/layer/ElementStage'
import DesignedLayer from '@/elements/live/DesignedLayer'
import { listStageElementsWithPreview } from '@/elements/records/common/liveElementList'
import { isDesignerElement } from '@/elements/records/designed/liveElementDesign'
import CtaRenderer from '@/elements/stage/cta-frame/CtaRenderer'
import FileRenderer from '@/elements/stage/file/FileRenderer'
import PollRenderer from '@/elements/stage/poll/PollRenderer'
import DeckRenderer from '@/elements/stage/presentation/DeckRenderer'
import QrCodeRenderer from '@/elements/stage/qr-code/QrCodeCard'
import TalkingPointRenderer from '@/elements/stage/talking-point/TalkingPointBanner'
import CryptoTickerOverlay from '@/elements/stage/ticker/CryptoTickerOverlay'
import StageTimerOverlay from '@/elements/stage/timer/StageTimerOverlay'
import VideoRenderer from '@/elements/stage/video/VideoRenderer'
import WebOverlayRenderer from '@/elements/stage/web-page/WebOverlayRenderer'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { FeaturedCommentOverlay } from '@/stage/overlays/FeaturedCommentOverlay'
import StreamOverlayLayer from '@/stage/overlays/stream/StreamOverlayLayer'
import { streamOverlaysIn } from '@/stage/rules/overlays/stageOverlay'
import type { RecordingFrame } from '../timeline/timelineIndex'
import { elementDismissalKey } from './RecordingScene'

const BOX = 'absolute inset-0'
/**
 * alignTimelineVideos looks for videos and embeds only inside an element with this attribute, so a
 * kind that shows video must carry it.
 */
const CONTENT_MARK = { 'data-studio-stage-overlay': '' }

interface RecordedKind {
  type: string
  Renderer: ComponentType<ElementRendererProps>
  /**
   * Used as z-index. Kinds that share a level stack in the order of the array, so the timer at 44
   * lies over the poll at 44.
   */
  level: number
  marks?: Record<string, string>
}

/**
 * The live stage's renderers, from back to front. They come with the page and not at first use, as they do live: a
 * frame must not depend on when a script arrives.
 */
const RECORDED_KINDS: readonly RecordedKind[] = [
  { type: 'image', Renderer: FileRenderer, level: 36, marks: CONTENT_MARK },
  { type: 'presentation', Renderer: DeckRenderer, level: 36, marks: CONTENT_MARK },
  { type: 'web_overlay', Renderer: WebOverlayRenderer, level: 36, marks: CONTENT_MARK },
  { type: 'video', Renderer: VideoRenderer, level: 36, marks: CONTENT_MARK },
  { type: 'cta', Renderer: CtaRenderer, level: 40 },
  { type: 'poll', Renderer: PollRenderer, level: 44 },
  { type: 'timer', Renderer: StageTimerOverlay, level: 44 },
  { type: 'talking_point', Renderer: TalkingPointRenderer, level: 50 },
  {
    type: 'crypto_ticker',
    Renderer: CryptoTickerOverlay,
    level: 50,
    marks: { 'data-render-broadcast-motion': '' },
  },
  { type: 'qr_code', Renderer: QrCodeRenderer, level: 62 },
]

interface RecordingElementLayerProps {
  frame: RecordingFrame
  /**
   * Keys made by elementDismissalKey, not element ids.
   */
  dismissed: readonly string[]
  onDismiss: (element: StageElement) => void
}

/** The elements, overlays and featured comment of a moment. Nothing in it can be operated. */
export function RecordingElementLayer({ frame, dismissed, onDismiss }: RecordingElementLayerProps) {
  const { elements, branding, session, featuredComment } = frame
  const stage: ElementStage = {
    view: 'recorder',
    isTimeline: true,
    isPlaybackAuthority: false,
    branding,
    actions: {},
  }
  const { byType, designed } = useMemo(() => {
    // The key contains the element's content, so an element whose data has changed no longer
    // matches its old key and is visible again.
    const visible = elements.filter((element) => !dismissed.includes(elementDismissalKey(element)))
    // Of several visible elements with the same type the last one wins: with two polls in the
    // frame, only the second is drawn by PollRenderer.
    const activeElements = Object.fromEntries(visible.map((element) => [element.type, element]))
    return {
      byType: activeElements,
      designed: listStageElementsWithPreview({ activeElements, sharedElements: elements }),
    }
  }, [elements, dismissed])
  const hasOverlays = isBuildFeatureEnabled('OVERLAYS') && isWebinarLikeSessionType(session.sessionType)
  // The layers below are placed among the kinds by z-index. The designed cards at 40 come later in
  // the DOM than the CTA at 40 and so lie over it; the featured comment at 45 covers polls and
  // timers but stays under talking points, tickers and QR codes.
  return (
    <div data-element-layer="" className={`${BOX} overflow-hidden`}>
      {RECORDED_KINDS.map(({ type, Renderer, level, marks }) => {
        const element = byType[type]
        if (!element || isDesignerElement(element)) return null
        // Only a talking point may dismiss itself; the other kinds get no onClose.
        const hideItself = type === 'talking_point' ? () => onDismiss(element) : undefined
        // With the id in the key, another element of the same type mounts afresh instead of
        // inheriting the state of the one before, while new data for the same element keeps its
        // renderer mounted.
        return (
          <div
            key={`${type} ${element.id}`}
            {...marks}
            data-element-kind={type}
            className={BOX}
            style={{ zIndex: level }}
          >
            <PartBoundary id={type}>
              <Renderer element={element} isStaged={false} stage={stage} onClose={hideItself} />
            </PartBoundary>
          </div>
        )
      })}
      <div className={`${BOX} z-40`}>
        <PartBoundary id="live-cards">
          <DesignedLayer entries={designed} stage={stage} />
        </PartBoundary>
      </div>
      {hasOverlays && <StreamOverlayLayer overlays={streamOverlaysIn(elements)} />}
      <div className={`${BOX} z-45`}>
        <FeaturedCommentOverlay comment={featuredComment} branding={branding} />
      </div>
    </div>
  )
}
