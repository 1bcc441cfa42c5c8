import { createContext, use, useCallback, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { STAGE_VARIABLES } from '@/stage/chrome'
import { NO_CARDS } from './useCardReport'

const ShelfContext = createContext<HTMLElement | null>(null)

/**
 * Keeps one place at the foot of the stage for the host's controls, so that none covers another.
 * `--hv-control-shelf` and the stage's bottom inset tell `children` how much to leave free.
 */
export function ControlShelf({
  level,
  height,
  measure,
  children,
}: {
  level: number
  /** The height of the shelf, as its owner measures it. */
  height: number
  measure: (shelf: HTMLElement | null) => void
  children: ReactNode
}) {
  const [shelf, setShelf] = useState<HTMLElement | null>(null)
  const offer = useCallback(
    (element: HTMLElement | null) => {
      setShelf(element)
      measure(element)
    },
    [measure],
  )
  const taken = `calc(${height}px + var(${STAGE_VARIABLES.canvasBottom}, 0px))`
  const insets: Record<string, string> =
    height > 0
      ? { '--hv-control-shelf': taken, [STAGE_VARIABLES.bottom]: taken, '--hv-over-shelf': taken }
      : { '--hv-over-shelf': `var(${STAGE_VARIABLES.bottom}, 0px)` }
  return (
    <ShelfContext value={shelf}>
      <div className="contents" style={insets}>
        {children}
      </div>
      <div
        ref={offer}
        data-control-shelf=""
        {...{ [NO_CARDS]: '' }}
        style={{ zIndex: level, bottom: `var(${STAGE_VARIABLES.canvasBottom}, 0px)` }}
        className="@container absolute inset-x-3 flex flex-wrap items-end justify-center gap-2 not-empty:pb-3"
      />
    </ShelfContext>
  )
}

/** Puts a host's controls on the stage's shelf. A preview has none, and draws them where they stand. */
export function OnControlShelf({ children }: { children: ReactNode }) {
  const shelf = use(ShelfContext)
  return shelf ? createPortal(children, shelf) : children
}
