/*
 * Checks screen capture against a made-up navigator, and the desktop picker against a made-up
 * shell. The capture tests vary the browser and the failure, then look at what was asked for or
 * told. The picker tests render the real dialog, let the shell ask, and read the answer from the
 * choose mock. Globals and rendered output are cleared after each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { ScreenSharePick, ScreenShareSource } from '@/lib/platform/desktopBridge'
import { prepareScreenSharePick } from '@/lib/platform/screenSharePicks'
import { buildScreenShareErrorToast, openScreenCapture } from './openScreenCapture'
import DesktopScreenPicker from './picker/DesktopScreenPicker'
import { canCaptureScreen, screenAudioSupportKind } from './screenSupport'

const CHROME = 'AppleWebKit/537.36 Chrome/140.0 Safari/537.36'
const SAFARI = 'Macintosh AppleWebKit/605.1 Version/18.0 Safari/605.1'

/**
 * Returns the mock so that a test can make a request fail and read its calls. Left alone, it
 * resolves to an empty object in place of a stream.
 */
function runIn(facts: object) {
  const getDisplayMedia = vi.fn<(wish: DisplayMediaStreamOptions) => Promise<unknown>>(async () => ({}))
  vi.stubGlobal('navigator', { ...facts, mediaDevices: { getDisplayMedia } })
  return getDisplayMedia
}

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

describe('capturing', () => {
  // The last row has Safari's user agent but also touch points, as an iPad does, and so counts as
  // mobile.
  it.each([
    [{ userAgent: CHROME }, true, 'tab'],
    [{ userAgent: `${CHROME} OPR/120` }, true, 'unsupported'],
    [{ userAgent: SAFARI }, true, 'safari'],
    [{ userAgent: SAFARI, platform: 'MacIntel', maxTouchPoints: 5 }, false, 'mobile'],
  ])('%o: can capture %s, lacks sound as "%s"', (browser, canCapture, kind) => {
    runIn(browser)
    expect([canCaptureScreen(), screenAudioSupportKind(null, 'tab')]).toEqual([canCapture, kind])
  })

  // One entry per request, true where sound was wanted. Chrome tries again without sound unless
  // the person refused; Safari is never asked for sound, so its one failure is final.
  it.each([
    [CHROME, 'NotSupportedError', [true, false]],
    [CHROME, 'NotAllowedError', [true]],
    [SAFARI, 'NotSupportedError', [false]],
  ])('%s after %s asks for sound: %o', async (userAgent, failure, asked) => {
    const getDisplayMedia = runIn({ userAgent }).mockRejectedValueOnce(new DOMException('No.', failure))
    await openScreenCapture(true).catch(() => {})
    expect(getDisplayMedia.mock.calls.map(([wish]) => !!wish.audio)).toEqual(asked)
  })

  // A missing title means that there is no toast at all. The first two rows share a name, so the
  // message alone separates them.
  it.each([
    ['Permission denied by user', 'NotAllowedError', undefined],
    ['Permission denied by system', 'NotAllowedError', 'Screen recording permission needed'],
    ['Could not start video source', 'NotReadableError', "Couldn't start screen share"],
  ])('tells of "%s"', (message, name, title) => {
    expect(buildScreenShareErrorToast(new DOMException(message, name))?.title).toBe(title)
  })
})

describe('the desktop picker', () => {
  const source = (kind: ScreenShareSource['kind'], name: string) => ({
    id: name,
    name,
    kind,
    thumbnail: '',
    icon: '',
  })
  const sources = [source('screen', 'left'), source('screen', 'right'), source('window', 'Slides')]
  const shell = {
    ask: (_pick: ScreenSharePick) => {},
    // Puts the picker's listener in the place of ask, so calling ask later acts as the shell's
    // request.
    onPick: (listener: (pick: ScreenSharePick) => void) => void (shell.ask = listener),
    choose: vi.fn<() => Promise<void>>(async () => {}),
    // Returns the two screens without the window, as if "Slides" had been closed.
    refresh: async () => sources.slice(0, 2),
  }
  // The order counts: the picker has to be mounted and the type prepared before the shell asks,
  // since a pick without a mounted picker is cancelled.
  function asks(type: 'screen' | 'window', systemAudio: boolean) {
    vi.stubGlobal('halvoDesktop', { isDesktopShell: true, screenShare: shell })
    render(<DesktopScreenPicker />)
    prepareScreenSharePick(type)
    act(() => shell.ask({ requestId: 'pick', sources, systemAudio }))
  }
  const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })

  it.each([true, false])(
    'shares the screen that was pressed twice, with sound on offer: %s',
    (systemAudio) => {
      asks('screen', systemAudio)
      fireEvent.doubleClick(button('Screen 2'))
      // "Screen 2" is the label of the second screen, whose id is "right". The switch is
      // untouched, so shareAudio equals what the shell offered.
      expect(shell.choose).toHaveBeenLastCalledWith('pick', { sourceId: 'right', shareAudio: systemAudio })
    },
  )

  it('shares no window that is not chosen or has closed, and cancels on Escape', async () => {
    asks('window', false)
    expect(button('Share').disabled).toBe(true)
    fireEvent.click(button('Slides'))
    expect(button('Share').disabled).toBe(false)
    // Focus triggers the refresh that drops the window, and the async act lets its promise settle
    // before the button is read.
    await act(async () => void window.dispatchEvent(new Event('focus')))
    expect(button('Share').disabled).toBe(true)
    fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
    expect(shell.choose).toHaveBeenLastCalledWith('pick', null)
  })
})
