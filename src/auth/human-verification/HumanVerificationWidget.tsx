/*
 * Draws what a form shows of its human check: the slot that the check is rendered into, a hint
 * while somebody is asked to act, or a warning with a Retry button. State and actions arrive
 * ready-made in the `turnstile` prop, so nothing here talks to the service. When `nudge` changes
 * while a warning shows, the focus moves to Retry and the box shakes; Retry then hands the focus
 * back and has the check rendered anew. `usePointAtRetry` owns the refs that both steps share.
 */
import { TriangleAlert } from 'lucide-react'
import { useEffect, useRef, type RefObject } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'
import type { HumanVerification } from './useHumanVerification'

const FAILURES = {
  unavailable: text('We could not confirm the security check just now. Please try again in a moment.'),
  errorInShell: text("The quick security check didn't finish. Tap Retry, then try again."),
  error: text(
    "The quick security check didn't load. Check your connection or pause content blockers, then retry.",
  ),
} as const

function failureText(status: 'error' | 'unavailable'): string {
  // The shell has a wording of its own for 'error' alone; 'unavailable' reads the same on the web
  // and in the shell.
  const isInShell = status === 'error' && getDesktopBridge()?.securityCheck
  return FAILURES[isInShell ? 'errorInShell' : status]
}

/** A check in the light theme needs a ground of its own on a dark page. */
const LIGHT_TILE = 'rounded-xl border bg-card p-3'

/**
 * Starts and ends at 0, so the box comes to rest where it stood.
 */
const SHAKE = [0, -6, 6, -4, 3, 0].map((x) => ({ transform: `translateX(${x}px)` }))

/**
 * The body is the active element when nothing has the focus, so it doesn't count as a place to
 * return to. Elements that have left the page or are disabled would ignore `focus()`.
 */
const canTakeFocus = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.isConnected &&
  element !== document.body &&
  !element.matches(':disabled')

export interface HumanVerificationWidgetProps {
  turnstile: HumanVerification
  /** The door's spacing; it counts only while there is something to see. */
  className?: string
  /** What gets the focus after Retry when nothing had it before. */
  retryFocusRef?: RefObject<HTMLElement | null>
}

/** Draws attention to Retry each time a request fails because the check wasn't passed. */
function usePointAtRetry(nudge: number) {
  const box = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const focusedBefore = useRef<Element | null>(null)
  // Starts at the present value, so that mounting with an old nudge doesn't pull the focus away.
  const answeredNudge = useRef(nudge)

  useEffect(() => {
    if (answeredNudge.current === nudge) return
    answeredNudge.current = nudge
    // On a second nudge Retry may already have the focus; keeping the earlier element stops Retry
    // from handing the focus to itself.
    if (document.activeElement !== button.current) focusedBefore.current = document.activeElement
    button.current?.focus({ preventScroll: true })
    if (!prefersReducedMotion()) box.current?.animate(SHAKE, { duration: 380, easing: 'ease-out' })
  }, [nudge])

  return { box, button, focusedBefore }
}

interface CheckFailureProps extends Omit<HumanVerificationWidgetProps, 'className'> {
  status: 'error' | 'unavailable'
  refs: ReturnType<typeof usePointAtRetry>
}

function CheckFailure({ turnstile, status, retryFocusRef, refs }: CheckFailureProps) {
  const t = useTranslation()
  const { box, button, focusedBefore } = refs

  const handleRetry = () => {
    const submit = button.current?.closest('form')?.querySelector<HTMLElement>('[type=submit]') ?? null
    // The first that can take the focus wins: what had it before the nudge, then the door's
    // choice, then the form's submit button.
    const target = [focusedBefore.current, retryFocusRef?.current ?? null, submit].find(canTakeFocus)
    // The focus moves before the retry, because the warning and its focused button leave the page
    // once the status changes.
    target?.focus({ preventScroll: true })
    turnstile.retry()
  }

  return (
    <div
      ref={box}
      role="alert"
      className="flex w-full items-center gap-3 rounded-lg border border-warning/35 bg-warning/10 py-2 pr-2 pl-3.5 text-left text-sm text-foreground"
    >
      <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />
      <p className="min-w-0 flex-1">{t(failureText(status))}</p>
      <button
        ref={button}
        type="button"
        onClick={handleRetry}
        className="focus-ring min-h-9 shrink-0 rounded-md px-3 font-semibold hover:bg-foreground/10 pointer-coarse:min-h-11"
      >
        {t('Retry')}
      </button>
    </div>
  )
}

/** The place of the human check on a form: empty while it passes unseen, else its box, a hint or what went wrong. */
export function HumanVerificationWidget({ className, ...props }: HumanVerificationWidgetProps) {
  const t = useTranslation()
  const { turnstile } = props
  const { siteKey, status, theme, slotRef, nudge } = turnstile
  const refs = usePointAtRetry(nudge)
  const hasFailed = status === 'error' || status === 'unavailable'
  // A failure shows even without a site key. The return has to stay below the hooks, which must
  // run in each render.
  if (!siteKey && !hasFailed) return null
  // The slot stays mounted whatever the status, so the check keeps its place; while idle the
  // wrapper takes neither tile nor door spacing.
  return (
    <div
      className={cn(
        theme,
        'flex flex-col items-center bg-transparent',
        status !== 'idle' && [theme === 'light' && LIGHT_TILE, className],
      )}
    >
      <div ref={slotRef} className="w-full" />
      {status === 'interactive' && (
        <p className="mt-2 text-center text-sm text-balance text-muted-foreground">
          {t('One quick check: tap the box to show you are human.')}
        </p>
      )}
      {hasFailed && <CheckFailure {...props} status={status} refs={refs} />}
    </div>
  )
}
