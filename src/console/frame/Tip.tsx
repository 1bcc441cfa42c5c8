import { Suspense, useRef, useState, type ReactElement } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'

const POINTED_AT_MS = 400

/** The code for floating parts is a tenth of the first screen's, which needs none of it. */
const AnchoredTooltip = lazyExtra(() => import('@/components/ui/AnchoredTooltip'))

interface TipProps {
  /** With `false`, no tooltip shows. */
  label: string | false
  side?: 'right' | 'bottom'
  children: ReactElement
}

/** Names a control while it is pointed at, or has the keyboard's focus. */
export function Tip({ label, side = 'bottom', children }: TipProps) {
  const [anchor, setAnchor] = useState<Element | null>(null)
  const timer = useRef(0)
  function show(control: Element | null) {
    clearTimeout(timer.current)
    setAnchor(control)
  }
  const hide = () => show(null)
  return (
    <>
      <span
        role="presentation"
        className="contents"
        onPointerEnter={({ pointerType, currentTarget: { firstElementChild: control } }) => {
          if (pointerType !== 'touch') timer.current = window.setTimeout(() => show(control), POINTED_AT_MS)
        }}
        onFocus={({ target }) => target.matches(':focus-visible') && show(target)}
        onPointerLeave={hide}
        onBlur={hide}
        onClickCapture={hide}
      >
        {children}
      </span>
      {label && anchor && (
        <Suspense>
          <AnchoredTooltip anchor={anchor} label={label} side={side} onClose={hide} />
        </Suspense>
      )}
    </>
  )
}
