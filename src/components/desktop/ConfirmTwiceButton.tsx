import { useEffect, useRef, type KeyboardEvent, type MouseEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { cn } from '@/lib/look/classNames'

const DISARM_AFTER_MS = 4_000
/** A second click that comes sooner was no decision. */
const CONFIRM_ARM_GUARD_MS = 600

export interface ArmedButton {
  armedId: string | null
  setArmedId: (change: (armedId: string | null) => string | null) => void
}

interface ConfirmTwiceButtonProps extends ArmedButton {
  id: string
  needsConfirmation: boolean
  label: string
  /** Stands in place of the label while the button waits for the second click. */
  question: string
  tone?: 'warning' | 'danger'
  onConfirm: () => void
}

const ARMED_LOOKS = {
  warning: 'border-warning/60 bg-warning/15 text-warning hover:bg-warning/25 hover:text-warning',
  danger:
    'border-destructive/60 bg-destructive/15 text-destructive hover:bg-destructive/25 hover:text-destructive',
}

/** For what takes somebody out of a room: the first click asks, the second one does it. */
export function ConfirmTwiceButton(props: ConfirmTwiceButtonProps) {
  const { id, armedId, setArmedId, needsConfirmation, label, question, tone = 'warning', onConfirm } = props
  const armedAtMs = useRef(0)
  const isArmed = needsConfirmation && armedId === id

  useEffect(() => {
    if (!isArmed) return undefined
    const timer = setTimeout(
      () => setArmedId((current) => (current === id ? null : current)),
      DISARM_AFTER_MS,
    )
    return () => clearTimeout(timer)
  }, [isArmed, id, setArmedId])

  function press(event: MouseEvent): void {
    if (needsConfirmation && event.detail > 1) return
    if (needsConfirmation && !isArmed) {
      armedAtMs.current = performance.now()
      setArmedId(() => id)
      return
    }
    if (isArmed && performance.now() - armedAtMs.current < CONFIRM_ARM_GUARD_MS) return
    setArmedId(() => null)
    onConfirm()
  }

  /** A held key is one press. */
  const ignoreRepeats = (event: KeyboardEvent) => {
    if (event.repeat) event.preventDefault()
  }

  return (
    <Button
      variant="outline"
      size="sm"
      className={cn(isArmed && ARMED_LOOKS[tone])}
      onClick={press}
      onKeyDown={ignoreRepeats}
    >
      <span className={cn(isArmed && 'motion-safe:animate-breathe')}>{isArmed ? question : label}</span>
    </Button>
  )
}
