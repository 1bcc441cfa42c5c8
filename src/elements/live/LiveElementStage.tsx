import { useCallback, useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { useVisibleVideoTilesBounds } from '@/stage/geometry/StageFrameLayer'
import type { LiveElementZone } from '../records/designed/liveElementCatalog'
import type { LiveElementView } from './cards/LiveCardProps'
import { GlidingWraps } from './layer/GlidingWraps'
import { LiveElementWrap } from './layer/LiveElementWrap'
import { LiveElementRuntimes, type LiveElementActions } from './layer/liveRuntimes'
import { useFittedCards, useIsNarrow } from './layer/phoneFit'
import {
  useLeavingLiveItems,
  useLiveItems,
  useVisibleLiveItems,
  type LiveElementEntry,
} from './layer/useLiveItems'
import type { LiveElementItem } from './model/liveElementModel'
import { resolveLiveFont } from './model/liveFonts'
import './styles/liveElements.css'

const MAX_OVER_A_PHONE_TILE = 2
const LIVE_ZONE_ORDER: readonly LiveElementZone[] = ['corner', 'right', 'center', 'lower']

export interface LiveElementStageProps {
  elements?: readonly LiveElementEntry[]
  view?: LiveElementView
  /** Also true for a guest who was made co-host: they answer, and see what hosts see. */
  isForGuest?: boolean
  actions?: LiveElementActions
  className?: string
  /** The room must confirm every spin before the wheel turns. */
  awaitServerSpin?: boolean
  /** Selects the video tiles. The layer covers their box instead of its whole parent. */
  frameSelector?: string
  /** Selects an element beside the tiles, for a layer that lies elsewhere in the page. */
  frameScope?: string
  /** Under this name the tab remembers the person's votes and sign-ups over a reload. */
  memoryKey?: string
}

interface LayerProps extends LiveElementStageProps {
  visible: readonly LiveElementItem[]
  leaving: readonly LiveElementItem[]
  runtimes: LiveElementRuntimes
  onExited: (id: string) => void
}

function CardLayer({ visible, leaving, view = 'attendee', runtimes, onExited, ...props }: LayerProps) {
  const [root, setRoot] = useState<HTMLElement | null>(null)
  const fxRef = useRef<HTMLDivElement>(null)
  const tiles = useVisibleVideoTilesBounds(root, { selector: props.frameSelector, scope: props.frameScope })
  const narrow = useIsNarrow(root)
  // Over one tile of a phone, many cards would be too small to read.
  const frame = narrow && visible.length > MAX_OVER_A_PHONE_TILE ? null : tiles
  useFittedCards(root, frame)
  const all = [...visible, ...leaving]
  const inZone = (items: readonly LiveElementItem[], zone: LiveElementZone) =>
    items.filter(({ model }) => model.design.zone === zone)
  // Cards wait for the first measuring, which ends before the first paint: their entrance depends on it.
  const draw = (item: LiveElementItem): ReactNode =>
    narrow !== null && (
      <LiveElementWrap
        key={item.model.id}
        {...item}
        leaving={leaving.includes(item)}
        view={view}
        isForGuest={props.isForGuest ?? view === 'attendee'}
        narrow={narrow}
        canSpin={Boolean(props.actions?.onSpin)}
        fxRef={fxRef}
        runtimes={runtimes}
        onExited={onExited}
      />
    )
  return (
    <div
      ref={setRoot}
      className={cn('hve-root hve-stage', props.className)}
      data-view={view}
      style={frame ? { left: frame.x, top: frame.y, width: frame.w, height: frame.h } : undefined}
    >
      <div className="hve-safe-area">
        <div className="hve-overlay" data-count={all.length}>
          <GlidingWraps
            root={root}
            arrangement={`${visible.map(({ model }) => model.id + model.design.zone).join()}|${leaving.length}`}
          >
            {LIVE_ZONE_ORDER.map((zone) => (
              <div
                key={zone}
                className={`hve-zone hve-zone--${zone}`}
                data-count={inZone(visible, zone).length}
              >
                {inZone(all, zone).map(draw)}
              </div>
            ))}
          </GlidingWraps>
        </div>
      </div>
      <div ref={fxRef} className="hve-fx-root" aria-hidden />
    </div>
  )
}

/** Lays the cards of designed elements over a stage, and lets them enter and leave. It covers its positioned parent. */
export function LiveElementStage(props: LiveElementStageProps) {
  const { elements = [], actions, awaitServerSpin, memoryKey } = props
  const items = useLiveItems(elements)
  const visible = useVisibleLiveItems(items)
  const [leaving, drop] = useLeavingLiveItems(visible)

  const [runtimes] = useState(() => new LiveElementRuntimes())
  useLayoutEffect(() => runtimes.follow({ items, actions, awaitServerSpin, memoryKey }))
  useEffect(() => () => runtimes.stopTimers(), [runtimes])
  const onExited = useCallback(
    (id: string) => {
      drop(id)
      runtimes.forget(id)
    },
    [drop, runtimes],
  )

  const fonts = items.map(({ model: { design } }) => resolveLiveFont(design.kit, design.overrides))
  useGoogleFonts(fonts.filter(({ bundled }) => !bundled).map(({ name }) => name))

  if (visible.length + leaving.length === 0) return null
  return <CardLayer {...props} visible={visible} leaving={leaving} runtimes={runtimes} onExited={onExited} />
}
