/*
 * Fires real keydown events at a page that uses the hook and reads the outcome from the shared
 * frame state. That state outlives a rendered page, so it is reset before the presses that are
 * measured.
 */
import { fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { frameState, resetFrame } from './frameState'
import { useConsoleKeys } from './useConsoleKeys'

vi.mock('../access/WorkspaceProvider', () => ({
  useConsoleAccess: () => ({ tabAccessUnresolved: false, canLaunch: true }),
}))

test('the keys of the console open nothing while text is typed', () => {
  function Page() {
    useConsoleKeys()
    return <input />
  }
  const field = render(<Page />).container.querySelector('input')!
  const opened = [document.body, field].map((target) =>
    [{ key: 'k', ctrlKey: true }, { key: 'k', metaKey: true }, { key: 'g' }].map((press) => {
      // Without this reset the palette from the first press would still be open, and "g" would be
      // collected as typed text instead of opening the launch.
      resetFrame()
      fireEvent.keyDown(target, press)
      return frameState.get().overlay
    }),
  )
  expect(opened).toEqual([
    ['palette', 'palette', 'launch'],
    [null, null, null],
  ])
})

test('what is typed before the palette is there waits for it, and is no shortcut', () => {
  function Page() {
    useConsoleKeys()
    return null
  }
  render(<Page />)
  resetFrame()
  for (const press of [{ key: 'k', ctrlKey: true }, { key: 'g' }, { key: 'o' }])
    fireEvent.keyDown(document.body, press)
  // "g" alone would have switched the overlay to "launch"; here it joins "o" in typedAhead.
  expect(frameState.get()).toMatchObject({ overlay: 'palette', typedAhead: 'go' })
})
