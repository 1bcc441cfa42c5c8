import { useEffect, useRef, useState } from 'react'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { logFailure } from '@/lib/logging/logFailure'
import { toast, type ToastId } from '@/lib/toasts/toast'

export interface ActionOptions<Result> {
  /** The toast after a success, already translated. */
  done?: string
  /** What to say when the failure has no words of its own, already translated. */
  failed?: string
  /** The screen shows `error` in place; no toast does. */
  showsErrorInPlace?: boolean
  /** Runs after a success, unless the screen has gone meanwhile. */
  onDone?: (result: Result) => void
}

export interface Action<Args extends unknown[]> {
  /** Returns whether it succeeded; never rejects. A press while it runs is ignored. */
  run: (...args: Args) => Promise<boolean>
  isBusy: boolean
  /** The arguments of the run under way: which row is busy. */
  busyWith: Args | null
  /** The last failure in words; empty for none. */
  error: string
  clearError: () => void
}

/** A failure in words for people: its own message if people can read it, else the fallback. */
export const describeFailure = (t: Translate, failure: unknown, fallback?: string): string =>
  translateErrorMessage(t, failure instanceof Error ? failure.message : '') ||
  (fallback ?? t('Something went wrong. Please try again.'))

/**
 * Runs one request at a time for a button, and words how it went.
 *
 *     const remove = useAction(deleteRoom, { done: t('Room deleted.'), failed: t('Could not delete the room.') })
 *     <Button disabled={remove.isBusy} onClick={() => void remove.run(room.id)}>
 */
export function useAction<Args extends unknown[], Result>(
  work: (...args: Args) => Promise<Result>,
  { done, failed, showsErrorInPlace = false, onDone }: ActionOptions<Result> = {},
): Action<Args> {
  const t = useTranslation()
  const [busyWith, setBusyWith] = useState<Args | null>(null)
  const [error, setError] = useState('')
  // Two presses can come before the next render.
  const isRunning = useRef(false)
  const isShown = useRef(true)
  const failureNotice = useRef<ToastId>(undefined)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])

  // A button keeps the focus while it is disabled, but the browser takes it from a field, a switch
  // or a menu. People who use the keyboard would have to start at the top of the page.
  const pressed = useRef<Element>(null)
  useEffect(() => {
    if (busyWith !== null) return
    if (document.activeElement === document.body && pressed.current instanceof HTMLElement)
      pressed.current.focus({ preventScroll: true })
    pressed.current = null
  }, [busyWith])

  async function run(...args: Args): Promise<boolean> {
    if (isRunning.current) return false
    isRunning.current = true
    // Only for the keyboard: after a press by mouse or finger, a space typed later must not press
    // the button again.
    pressed.current = document.querySelector(':focus-visible')
    setBusyWith(args)
    setError('')
    // "That code is wrong" must not stand beside "confirmed".
    if (failureNotice.current !== undefined) toast.dismiss(failureNotice.current)
    try {
      const result = await work(...args)
      if (done) toast.success(done)
      if (isShown.current) onDone?.(result)
      return true
    } catch (failure) {
      // The person may see other words than the failure's own, so those are logged.
      logFailure('[Action] Failed:', failure)
      const message = describeFailure(t, failure, failed)
      setError(message)
      // If the dialog that would show the failure has closed, a toast does.
      if (!showsErrorInPlace || !isShown.current) failureNotice.current = toast.error(message)
      return false
    } finally {
      isRunning.current = false
      setBusyWith(null)
    }
  }

  return { run, isBusy: busyWith !== null, busyWith, error, clearError: () => setError('') }
}
