import { useEffect, useState } from 'react'
import { Tooltip, TooltipContent, TooltipTrigger } from '@/components/ui/Tooltip'
import type { TipSide } from './tooltipOf'

const DELAY_MS = 400
/** For this long after a tooltip has closed, the next one opens without delay. */
const FOLLOW_MS = 300

/** The id of the open tooltip. Its control refers to it. */
const TIP_ID = 'control-tooltip'

interface ShownTip {
  text: string
  side: TipSide
  box: DOMRect
}

/** The control under the pointer or the focus, if it has something to say and nothing of its own is open. */
function controlAt(target: EventTarget | null): HTMLElement | null {
  const control = target instanceof Element ? target.closest<HTMLElement>('[data-tip]') : null
  return control?.getAttribute('aria-expanded') === 'true' && control.hasAttribute('aria-haspopup')
    ? null
    : control
}

/** Calls back with the control whose tooltip is due, and with null when none is any more. */
function followControls(onDue: (control: HTMLElement | null) => void, signal: AbortSignal): void {
  let current: HTMLElement | null = null
  let isShown = false
  let hiddenAt = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined
  const show = () => {
    if (!current?.isConnected) return
    isShown = true
    // Otherwise screen readers would say the name twice.
    if (current.dataset.tip !== current.ariaLabel) current.setAttribute('aria-describedby', TIP_ID)
    onDue(current)
  }
  const hide = () => {
    clearTimeout(timer)
    if (!isShown) return
    isShown = false
    current?.removeAttribute('aria-describedby')
    hiddenAt = performance.now()
    onDue(null)
  }
  const moveTo = (control: HTMLElement | null, delayMs: number) => {
    if (control === current) return
    hide()
    current = control
    if (control) timer = setTimeout(show, performance.now() - hiddenAt < FOLLOW_MS ? 0 : delayMs)
  }
  const on = <Name extends keyof DocumentEventMap>(
    name: Name,
    hear: (event: DocumentEventMap[Name]) => void,
  ) => document.addEventListener(name, hear, { signal, capture: true })

  on('pointerover', ({ target, pointerType }) => {
    if (pointerType !== 'touch') moveTo(controlAt(target), DELAY_MS)
  })
  // After a press with the mouse, the focus returns from menus and dialogs. That must not open a
  // tooltip.
  on('focusin', ({ target }) => {
    if (target instanceof Element && target.matches(':focus-visible')) moveTo(controlAt(target), 0)
  })
  on('focusout', () => moveTo(null, 0))
  on('pointerdown', hide)
  on('keydown', hide)
  on('scroll', hide)
  document.documentElement.addEventListener('pointerleave', () => moveTo(null, 0), { signal })
  signal.addEventListener('abort', () => clearTimeout(timer))
}

/** Shows the tooltips of all the page's controls, one at a time. */
export default function ControlTooltips() {
  const [tip, setTip] = useState<ShownTip | null>(null)
  useEffect(() => {
    const mounted = new AbortController()
    followControls((control) => {
      const { tip: text = '', tipSide = 'top' } = control?.dataset ?? {}
      setTip(control && { text, side: tipSide as TipSide, box: control.getBoundingClientRect() })
    }, mounted.signal)
    return () => mounted.abort()
  }, [])
  if (!tip) return null
  const { left, top, width, height } = tip.box
  return (
    <Tooltip key={`${left} ${top}`} open>
      <TooltipTrigger asChild>
        <span aria-hidden className="pointer-events-none fixed" style={{ left, top, width, height }} />
      </TooltipTrigger>
      <TooltipContent side={tip.side} sideOffset={tip.side === 'left' ? 4 : 8}>
        <span id={TIP_ID}>{tip.text}</span>
      </TooltipContent>
    </Tooltip>
  )
}
