/*
 * Draws one live card inside a wrapper div that carries its CSS variables, its motion classes and
 * the host's click count. Layout effects animate that div through a ref, while the card inside
 * gets its clock, its runtime record and its actions as props. What people did on a card is held
 * in the shared `runtimes` and looked up by a key from the model, so an element that is started
 * again reads another record. When `leaving` turns true the wrapper stays mounted, plays the exit
 * and then reports through `onExited`.
 */
import { Eye, MousePointerClick, Unlink } from 'lucide-react'
import { memo, useEffectEvent, useLayoutEffect, useMemo, useRef, useState, type RefObject } from 'react'
import { numberOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { LiveElementView } from '../cards/LiveCardProps'
import { LiveElementCard } from '../cards/LiveElementCard'
import { CardIcon } from '../cards/parts/cardParts'
import { showsCountdown, type LiveElementModel, type LiveElementItem } from '../model/liveElementModel'
import { liveElementTokens } from '../model/liveTokens'
import { resolveMotionLevel } from '../motion/cardScene'
import { playCardEntrance } from '../motion/playCardEntrance'
import { playCardExit } from '../motion/playCardExit'
import { liveRuntimeKey, shownRuntime, type LiveElementRuntimes } from './liveRuntimes'
import { useServerNow } from './useLiveItems'

/** The link of a card's button with its clicks; null for cards that have none. */
function linkOf(model: LiveElementModel): { url: string; clicks: number } | null {
  if (model.key === 'cta') return { url: model.content.buttonUrl, clicks: model.clickCount }
  // For other kinds this is false and for an empty product list undefined; both end as null below.
  // Clicks on products after the first are not counted here.
  const product = model.key === 'product' && model.content.products[0]
  return product ? { url: product.ctaUrl, clicks: numberOf(model.clickStats[product.id]) } : null
}

function LiveElementHostStat({ model }: { model: LiveElementModel }) {
  const t = useTranslation()
  const link = linkOf(model)
  if (!link) return null
  const clicks =
    link.clicks === 1 ? t('{count} click', { count: 1 }) : t('{count} clicks', { count: link.clicks })
  return (
    <p className="hve-host-stat">
      <CardIcon icon={link.url ? MousePointerClick : Unlink} />
      {link.url ? clicks : t('No button link')}
    </p>
  )
}

interface WrapProps extends LiveElementItem {
  leaving: boolean
  view: LiveElementView
  isForGuest: boolean
  narrow: boolean
  /**
   * Chooses between the two action sets of `runtimes`; without it the card gets no `onSpin`.
   */
  canSpin: boolean
  fxRef: RefObject<HTMLElement | null>
  runtimes: LiveElementRuntimes
  onExited: (id: string) => void
}

/** Plays entrance and exit. If the card returns during its exit, `onExited` isn't called. */
function useCardMotion({ model: { id, key, design }, preview, leaving, narrow, fxRef, onExited }: WrapProps) {
  const wrapRef = useRef<HTMLDivElement>(null)
  const [isSettled, setSettled] = useState(false)
  // An effect event reads the newest props without being a dependency, so a new `narrow` or
  // `onExited` doesn't restart a motion that is under way.
  const play = useEffectEvent((wrap: HTMLElement) => {
    // What either play function returns becomes the cleanup of the layout effect, which React runs
    // before the next scene and on unmount.
    if (leaving) return playCardExit(wrap, { design, narrow, onDone: () => onExited(id) })
    setSettled(false)
    return playCardEntrance(wrap, {
      design,
      typeKey: key,
      narrow,
      fxRoot: fxRef.current,
      onSettled: () => setSettled(true),
    })
  })
  // The motion replays only when this string changes. A new preset plays the entrance again, a new
  // color doesn't. While leaving it stays 'exit', so design edits can't restart the exit.
  const scene = leaving ? 'exit' : [id, design.preset, design.motion, design.zone, preview].join('|')
  useLayoutEffect(() => (wrapRef.current ? play(wrapRef.current) : undefined), [scene])
  return { wrapRef, isSettled }
}

/** One card on the stage, with its colors, its motion and what only the host sees of it. */
export const LiveElementWrap = memo(function LiveElementWrap(props: WrapProps) {
  const t = useTranslation()
  const { model, preview, leaving, view, isForGuest, canSpin, runtimes } = props
  const { kit, overrides, preset } = model.design
  const { wrapRef, isSettled } = useCardMotion(props)
  const tokens = useMemo(() => liveElementTokens(kit, overrides, preset), [kit, overrides, preset])
  // Undefined until `follow` has made the record; `shownRuntime` then falls back to a fresh one.
  const runtime = useLive(runtimes.records, (records) => records[liveRuntimeKey(model)])
  const now = useServerNow(showsCountdown(model))
  const level = resolveMotionLevel(model.design)
  // A leaving card is inert, so it takes no clicks or focus during its exit. Guests may answer,
  // but not on a preview, unless the view is the attendee's.
  return (
    <div
      ref={wrapRef}
      className={cn(
        'hve-wrap',
        preview && 'is-preview',
        leaving && 'is-leaving is-stacked',
        isSettled && 'hve-settled',
        isSettled && level !== 'calm' && 'hve-amb',
      )}
      data-type={model.key}
      style={tokens}
      inert={leaving}
    >
      {preview && (
        <p className="hve-preview-tag">
          <CardIcon icon={Eye} />
          {t('Preview · only you')}
        </p>
      )}
      {view === 'host' && !preview && <LiveElementHostStat model={model} />}
      <LiveElementCard
        model={model}
        view={view}
        canAnswer={view === 'attendee' || (isForGuest && !preview)}
        level={level}
        now={now}
        runtime={shownRuntime(model, runtime)}
        actions={canSpin ? runtimes.actionsWithSpin : runtimes.actions}
      />
    </div>
  )
})
