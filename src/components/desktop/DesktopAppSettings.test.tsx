/*
 * Runs the settings panel against a fake desktop shell and checks what a person sees and which
 * commands reach the shell. The helper `open` puts the fake on `window.halvoDesktop`, renders the
 * panel and hands back the list of commands sent and a way to push new state. Time is faked, so
 * the waits for arming and disarming a button are stepped through by hand with `pass`. Unmounting
 * and removing the fake after each test keeps one test's shell out of the next.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopAppState, DesktopUpdateStatus } from '@/lib/platform/desktopBridge'
import { DesktopAppSettings } from './DesktopAppSettings'

const STATE: DesktopAppState = {
  version: '1.2.3',
  platform: 'win32',
  zoomFactor: 1,
  minZoomFactor: 0.75,
  maxZoomFactor: 1.5,
  fullScreen: false,
  update: { phase: 'idle' },
}

/** Shows the panel in a desktop shell; `push` is the shell telling of a change. */
async function open({ inRoom = false, ...change }: Partial<DesktopAppState> & { inRoom?: boolean } = {}) {
  const commands: string[] = []
  // Does nothing until the panel subscribes through `onState`, which swaps in the real listener.
  // The returned `push` looks this variable up when it is called, so it reaches that listener.
  let push = (_state: DesktopAppState) => {}
  window.halvoDesktop = {
    app: {
      getState: async () => ({ ...STATE, ...change }),
      // `push` returns the new length of the list, so this records the command and resolves to
      // true, as for a command that worked.
      run: async (command) => commands.push(command) > 0,
      onState: (listener) => {
        push = listener
        return () => {}
      },
    },
  }
  render(<DesktopAppSettings inRoom={inRoom} />)
  // The panel renders nothing until the promise of `getState` has settled, so that has to happen
  // before a test looks for buttons.
  await pass(0)
  // Builds on `STATE`, not on what `open` was given: overrides passed to `open` are gone after a
  // push unless they are repeated.
  return { commands, push: (next: Partial<DesktopAppState>) => act(() => push({ ...STATE, ...next })) }
}

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const button = (name: string) => screen.getByRole('button', { name })
/**
 * `detail` is the browser's click count. A 2 plays the second half of a double click, which a
 * button that needs confirmation ignores.
 */
const click = (name: string, detail = 1) => fireEvent.click(button(name), { detail })

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // Unmounting comes first, so that a pending disarm timer is cleared while the fake clock that
  // made it is still in place.
  cleanup()
  delete window.halvoDesktop
  vi.useRealTimers()
})

test('there is nothing to set outside the desktop app', () => {
  const { container } = render(<DesktopAppSettings />)
  expect(container.innerHTML).toBe('')
})

test('opening the panel looks for updates, but never from inside a room', async () => {
  expect((await open()).commands).toEqual(['refresh-update-status'])
  // Without this, the first panel would stay on the page beside the second one.
  cleanup()
  expect((await open({ inRoom: true })).commands).toEqual([])
})

// The first click arms at 0 ms. The double click is dropped for its count, and the click at 500 ms
// for coming before the 600 ms guard is over. At 600 ms the click counts. The last part arms once
// more and lets the 4,000 ms run out, which brings the label back.
test('quitting takes two clicks, each of them meant', async () => {
  const { commands } = await open({ inRoom: true })
  click('Quit')
  click('Leave the room and quit?', 2)
  await pass(500)
  click('Leave the room and quit?')
  expect(commands).toEqual([])
  await pass(100)
  click('Leave the room and quit?')
  expect(commands).toEqual(['quit'])
  click('Quit')
  await pass(4_000)
  expect(button('Quit')).toBeTruthy()
})

test('another button takes the question back', async () => {
  const { commands } = await open()
  click('Quit')
  click('Force reload')
  // Looks at the last command because opening the panel outside a room has already sent
  // `refresh-update-status`.
  expect(commands.at(-1)).toBe('force-reload')
  expect(button('Quit')).toBeTruthy()
})

test('reloading asks only inside a room', async () => {
  const { commands } = await open({ inRoom: true })
  click('Reload')
  expect(commands).toEqual([])
  await pass(700)
  click('Leave the room and reload?')
  expect(commands).toEqual(['reload'])
})

test('the zoom stops at its ends', async () => {
  const { push } = await open()
  expect(button('Reset to 100%')).toHaveProperty('disabled', true)
  push({ zoomFactor: 1.5 })
  expect(button('Zoom in')).toHaveProperty('disabled', true)
  expect(button('Zoom out')).toHaveProperty('disabled', false)
  expect(screen.getByText('150%')).toBeTruthy()
})

// The casts let through reasons that the type doesn't list. `toString` is there because plain
// objects inherit a property of that name, so a careless lookup would find a function instead of a
// text.
test.each<[DesktopUpdateStatus, string, string | null]>([
  [{ phase: 'idle' }, 'Updates download on their own in the background.', 'Check for updates'],
  [{ phase: 'unavailable', reason: 'mac' as 'off' }, 'Automatic updates are coming to Mac soon.', null],
  [
    { phase: 'unavailable', reason: 'toString' as 'off' },
    'Automatic updates are turned off for this install.',
    null,
  ],
  [{ phase: 'downloading', version: '', percent: 0 }, 'Downloading the update… 0%', null],
  [{ phase: 'ready', version: '2.0.0' }, 'Version 2.0.0 is ready to install.', 'Restart to update'],
  [
    { phase: 'ready', version: '2.0.0', installFailed: true },
    "The update didn't start installing. Try again in a moment.",
    'Restart to update',
  ],
  [
    { phase: 'error', installFailed: true },
    "The update didn't start installing. Try again in a moment.",
    'Check for updates',
  ],
  [{ phase: 'error' }, "Couldn't check for updates. Try again in a moment.", 'Check for updates'],
])('%j reads "%s"', async (update, words, offer) => {
  await open({ update })
  expect(screen.getByRole('status').textContent).toBe(words)
  const offers = ['Check for updates', 'Restart to update'].filter((name) =>
    screen.queryByRole('button', { name }),
  )
  expect(offers).toEqual(offer ? [offer] : [])
  if (update.phase === 'downloading') {
    // At 0 percent the bar still has its least width of 4.
    expect(screen.getByTestId('desktop-update-progress').style.width).toBe('4%')
  }
})
