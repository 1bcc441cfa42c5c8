/*
 * Checks useAction through a rendered hook for its state and through a small screen for the focus.
 * The work is either a mock with set outcomes or a promise whose resolve is kept as `finish`, so
 * the test decides when a run ends.
 */
import { act, render, renderHook, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { toastStore } from '@/lib/toasts/toastStore'
import { useAction } from './useAction'

test('a second press is ignored, and a screen that has gone is not called back', async () => {
  let finish = () => {}
  const work = vi.fn((_id: string) => new Promise<void>((resolve) => (finish = resolve)))
  const onDone = vi.fn()
  const { result, unmount } = renderHook(() => useAction(work, { onDone }))
  let runs: Promise<boolean>[] = []
  // Both presses fall into one act, before the hook can render again, so a disabled button could
  // not have stopped the second; the guard must hold without a render. The `void` keeps the
  // callback from returning anything, so act stays synchronous.
  act(() => void (runs = [result.current.run('a'), result.current.run('b')]))
  expect(result.current.busyWith).toEqual(['a'])
  // The screen goes while the first run is still open. That run must still report true, but
  // without calling onDone.
  unmount()
  finish()
  expect(await Promise.all(runs)).toEqual([true, false])
  expect(onDone).not.toHaveBeenCalled()
})

test('a failure is worded for people and logged as it is, and the next run clears it', async () => {
  const log = vi.spyOn(logger, 'error').mockImplementation(() => {})
  const work = vi.fn().mockRejectedValueOnce(new Error('x is not a function')).mockResolvedValue(1)
  const { result } = renderHook(() => useAction(work, { failed: 'Could not save.', showsErrorInPlace: true }))
  await act(() => result.current.run())
  expect(result.current).toMatchObject({ error: 'Could not save.', isBusy: false })
  // Errors are compared by their message here, so a new Error with the same text matches the one
  // that was thrown.
  expect(log).toHaveBeenCalledWith('[Action] Failed:', new Error('x is not a function'))
  await act(() => result.current.run())
  expect(result.current.error).toBe('')
})

test('the notice of a failure goes with the next run', async () => {
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  const notices = vi.spyOn(toast, 'error')
  const work = vi.fn().mockRejectedValueOnce(new Error('That code is wrong.')).mockResolvedValue(1)
  const { result } = renderHook(() => useAction(work))
  await act(() => result.current.run())
  // The spy has no replacement, so the real toast is shown and its id is what the call returned.
  // That id lets the store be asked about this one notice.
  const notice = notices.mock.results[0]?.value as string | number
  expect(toastStore.has(notice)).toBe(true)
  await act(() => result.current.run())
  expect(toastStore.has(notice)).toBe(false)
})

test.each(['back on the button', 'where the person has moved it'])(
  'once the work is done, the focus is %s',
  async (place) => {
    const hasMoved = place !== 'back on the button'
    let finish = () => {}
    const Screen = () => {
      const save = useAction(() => new Promise<void>((resolve) => (finish = resolve)))
      return (
        <>
          <button disabled={save.isBusy} onClick={() => void save.run()}>
            Save
          </button>
          <input />
        </>
      )
    }
    const { unmount } = render(<Screen />)
    const [button, field] = [screen.getByRole('button'), screen.getByRole('textbox')]
    button.focus()
    act(() => button.click())
    // Moves the focus off the button that has just been disabled. In the first case the blur that
    // follows leaves the body as the active element, which is the state in which the hook gives
    // the focus back; in the second the field keeps it and must not lose it.
    field.focus()
    // Browsers take the focus from a button that is disabled.
    if (!hasMoved) field.blur()
    // The async act waits until the promise has settled and the effect that restores the focus has
    // run.
    await act(async () => finish())
    expect(document.activeElement).toBe(hasMoved ? field : button)
    // The next case looks for a single button and a single field, so none may be left over from
    // this one.
    unmount()
  },
)
