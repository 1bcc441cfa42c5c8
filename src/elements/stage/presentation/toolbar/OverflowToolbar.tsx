/*
 * Renders a toolbar whose groups are measured in a hidden copy, so that their natural sizes are
 * known even while they are folded away. A resize of the surrounding box or of the copy leads to a
 * new fitting, whose result is kept in state and decides which groups stand in the bar and which
 * go behind More. The open menu takes the place of the bar's content instead of floating above it.
 * After such a swap the focus is moved on if its button has gone.
 */
import { ArrowLeft, Ellipsis } from 'lucide-react'
import { Fragment, type ReactNode, type Ref, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { BarButton } from '../../playback/barControls'
import {
  fitsInColumn,
  fitsInRow,
  fitToolbarGroups,
  insertMoreSlot,
  type ToolbarMeasures,
  type ToolbarShape,
} from './fitToolbarGroups'

const GROUP = { row: 'flex shrink-0 items-center gap-1', narrow: 'flex shrink-0 flex-col items-center gap-1' }
const DIVIDER = <div aria-hidden className="h-5 w-px shrink-0 bg-white/15" />

/**
 * `order` and `priority` hold keys of `groups`. Their nodes are mounted twice, in the bar and in
 * the hidden copy, so they should not rely on being the sole instance.
 */
interface OverflowToolbarProps extends Omit<ToolbarShape, 'hasCompactEnd'> {
  /** By key; "endCompact" is a smaller form of "end". */
  groups: Readonly<Record<string, ReactNode>>
  dividers?: boolean
  /** A column beside the content, instead of a row under it. */
  beside?: boolean
  /** A column of single buttons, where the slide needs the width. */
  isNarrow?: boolean
  barClassName?: string
  ariaLabel: string
  hintId?: string
  hintText?: string
  /**
   * Receives the outer wrapper, hint included, not the element with the toolbar role.
   */
  rowRef?: Ref<HTMLDivElement>
}

/**
 * Values that are no number, such as a gap of "normal", count as 0.
 */
const pixels = (style: CSSStyleDeclaration, ...names: string[]) =>
  names.reduce((sum, name) => sum + (Number.parseFloat(style.getPropertyValue(name)) || 0), 0)

/** Sizes come from the layout, not from the screen: a preview may be scaled. */
function measure(bar: HTMLElement, copy: HTMLElement): ToolbarMeasures {
  // The wrapper gives the available room; the bar's own size would depend on the groups being
  // fitted.
  const box = bar.parentElement ?? bar
  const [outer, inner] = [getComputedStyle(box), getComputedStyle(bar)]
  // The bar's vertical padding is taken off here, but its horizontal padding is not: the fit
  // functions subtract a reserve for that.
  const frameHeight = pixels(
    inner,
    'border-top-width',
    'border-bottom-width',
    'padding-top',
    'padding-bottom',
  )
  return {
    space: {
      width:
        box.clientWidth -
        pixels(outer, 'padding-left', 'padding-right') -
        pixels(inner, 'border-left-width', 'border-right-width'),
      height: box.clientHeight - pixels(outer, 'padding-top', 'padding-bottom') - frameHeight,
    },
    columnGap: pixels(inner, 'column-gap'),
    rowGap: pixels(inner, 'row-gap'),
    // A key without a copy measures 0 by 0.
    sizeOf(key) {
      const group = copy.querySelector<HTMLElement>(`[data-group="${key}"]`)
      return { width: group?.offsetWidth ?? 0, height: group?.offsetHeight ?? 0 }
    },
  }
}

/** Fits the groups again whenever the toolbar's box or the hidden copy of all its groups changes size. */
function useFittedGroups(shape: ToolbarShape, beside: boolean, dividers: boolean) {
  const barRef = useRef<HTMLDivElement>(null)
  const copyRef = useRef<HTMLDivElement>(null)
  // Starts with all groups; the layout effect below corrects this before the browser paints.
  const [fitted, setFitted] = useState({ keys: shape.order, compactEnd: false })
  // As an effect event it reads the latest shape and dividers, so the observer can stay connected
  // across renders.
  const refit = useEffectEvent((bar: HTMLElement, copy: HTMLElement) => {
    const measures = measure(bar, copy)
    const next = fitToolbarGroups({
      ...shape,
      fits: beside ? fitsInColumn(measures) : fitsInRow(measures, dividers),
    })
    // Returning the old object when nothing changed lets React skip the render.
    setFitted((before) =>
      before.keys.join() === next.keys.join() && before.compactEnd === next.compactEnd ? before : next,
    )
  })
  // The arrays may be new on each render. Comparing them as text keeps the effect from
  // reconnecting the observer every time.
  const shapeKey = `${beside} ${shape.order.join()}`
  useLayoutEffect(() => {
    const [bar, copy] = [barRef.current, copyRef.current]
    if (!bar?.parentElement || !copy) return undefined
    const observer = new ResizeObserver(() => refit(bar, copy))
    observer.observe(bar.parentElement)
    observer.observe(copy)
    refit(bar, copy)
    return () => observer.disconnect()
  }, [shapeKey])
  return { ...fitted, barRef, copyRef }
}

/** A toolbar of named groups that folds those which do not fit into a menu. */
export function OverflowToolbar(props: OverflowToolbarProps) {
  const { groups, priority, dropOnly = [], dividers = false, beside = false, hintId, hintText } = props
  const isNarrow = beside && !!props.isNarrow
  const group = isNarrow ? GROUP.narrow : GROUP.row
  const t = useTranslation()
  // A column follows the priority, with "end" moved to the bottom. The sort is stable, so nav,
  // end, zoom becomes nav, zoom, end.
  const order = beside
    ? priority.toSorted((one, other) => Number(one === 'end') - Number(other === 'end'))
    : props.order
  const hasCompactEnd = !!groups.endCompact
  const { keys, compactEnd, barRef, copyRef } = useFittedGroups(
    { order, priority, dropOnly, hasCompactEnd },
    beside,
    dividers,
  )
  const [isMenuWanted, setMenuWanted] = useState(false)
  const lastFocused = useRef<Element>(null)

  // Filtering by the current order drops fitted keys that are no longer offered. A newly offered
  // key counts as overflow until the next fitting.
  const visible = order.filter((key) => keys.includes(key))
  const overflow = order.filter((key) => !keys.includes(key) && !dropOnly.includes(key))
  const hasMenu = overflow.length > 0
  // Derived, so the menu closes by itself once everything fits. The wish remains, and the menu
  // shows again if groups overflow later.
  const isMenuOpen = hasMenu && isMenuWanted
  const closedSlots = hasMenu ? insertMoreSlot(visible, beside) : visible
  const slots = isMenuOpen ? ['back', ...overflow] : closedSlots
  const all: Record<string, ReactNode> = {
    ...groups,
    divider: DIVIDER,
    more: (
      <BarButton
        icon={Ellipsis}
        title={t('More')}
        aria-expanded={false}
        onClick={() => setMenuWanted(true)}
      />
    ),
    back: <BarButton icon={ArrowLeft} title={t('Back')} aria-expanded onClick={() => setMenuWanted(false)} />,
  }
  // In the open menu "end" takes its small form too, whatever the fitting chose.
  const isEndCompact = hasCompactEnd && (compactEnd || isMenuOpen)
  const shownKey = (key: string) => (key === 'end' && isEndCompact ? 'endCompact' : key)

  // The focused button may have moved into the menu. Then another button takes the focus.
  const arrangement = `${beside} ${slots.map(shownKey).join()}`
  useLayoutEffect(() => {
    // Acts only if the last focused element has left the document and nothing else has the focus
    // since. After a press on More, the focus thus goes to Back, the one button with
    // `aria-expanded`; failing that, to the first enabled button.
    if (lastFocused.current?.isConnected !== false || document.activeElement !== document.body) return
    const find = (selector: string) => barRef.current?.querySelector<HTMLElement>(selector)
    ;(find('[aria-expanded]') ?? find('button:enabled'))?.focus({ preventScroll: true })
  }, [arrangement, barRef])

  return (
    <div
      ref={props.rowRef}
      className={cn(
        'relative flex flex-col items-center',
        beside ? 'h-full shrink-0 justify-center' : 'w-full gap-1.5',
        beside && (isNarrow ? 'w-16' : 'w-56'),
      )}
    >
      <div
        ref={barRef}
        role="toolbar"
        tabIndex={-1}
        aria-label={props.ariaLabel}
        className={cn(
          'hv-stage-bar gap-2 shadow-none',
          beside ? 'w-full overflow-y-auto' : !hasMenu && 'px-4',
          isNarrow && 'gap-1 px-1',
          beside || isMenuOpen ? 'flex-wrap justify-center' : 'overflow-x-auto',
          props.barClassName,
        )}
        onFocus={({ target }) => void (lastFocused.current = target)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || !isMenuOpen) return
          event.preventDefault()
          // Keeps this Escape from handlers further out, where it may end the presentation.
          event.stopPropagation()
          setMenuWanted(false)
        }}
      >
        {slots.map((key, index) => (
          <Fragment key={shownKey(key)}>
            {dividers && !beside && !isMenuOpen && index > 0 && DIVIDER}
            <div className={group}>{all[shownKey(key)]}</div>
          </Fragment>
        ))}
      </div>
      {hintText && (
        <p
          id={hintId}
          className={
            beside || hasMenu ? 'sr-only' : 'max-w-full truncate text-xs text-white/55 pointer-coarse:sr-only'
          }
        >
          {hintText}
        </p>
      )}
      <div aria-hidden inert className="invisible absolute size-0 overflow-hidden">
        <div ref={copyRef} className="flex w-max items-start">
          {[...order, ...(hasCompactEnd ? ['endCompact'] : []), 'divider', 'more'].map((key) => (
            <div key={key} data-group={key} className={group}>
              {all[key]}
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}
