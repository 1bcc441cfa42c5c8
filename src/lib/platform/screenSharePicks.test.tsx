/*
 * Drives the page's side of screen sharing with a fake desktop bridge, whose `listener` the tests
 * call as the shell would when it wants a source. They then check what `choose` was answered, what
 * is pending and whether the pick counts as refused. A second group passes capture functions to
 * `requestDisplayMediaGuarded`, where subscribing and leaving decide between a retry, a stream and
 * a refusal. Most tests load the module afresh through `openPage`, because its picks, listeners
 * and counters are shared module state.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ScreenSharePick, ScreenShareSource } from '@/lib/platform/desktopBridge'
import { canShareDesktopSound, hasDesktopScreenSharePicker } from './desktopScreenShare'

/**
 * The prefix of the id sets `kind`, which is what the search for a sound source goes by.
 */
const source = (id: string): ScreenShareSource => ({
  id,
  name: id,
  kind: id.startsWith('screen:') ? 'screen' : 'window',
  thumbnail: '',
  icon: '',
})
/**
 * The window stands first on purpose: taking simply the first source would fail the sound test,
 * and the first entry alone makes a list without screens.
 */
const SOURCES = [source('window:1:0'), source('screen:1:0'), source('screen:2:0')]
const PICK: ScreenSharePick = { requestId: 'r1', sources: SOURCES, systemAudio: true }

/** A fresh page in the desktop shell. */
async function openPage() {
  vi.resetModules()
  const desktop = {
    canShareSound: true,
    usesSystemPicker: false,
    listener: (_pick: ScreenSharePick) => {},
    onPick(listener: (pick: ScreenSharePick) => void) {
      this.listener = listener
      return () => {}
    },
    choose: vi.fn(async () => true),
    refresh: vi.fn(async () => [source('screen:3:0')]),
    openScreenRecordingSettings: () => Promise.reject(new Error('gone')),
  }
  vi.stubGlobal('halvoDesktop', { screenShare: desktop })
  const picks = await import('@/lib/platform/screenSharePicks')
  return { desktop, picks }
}

describe('a pick of the desktop shell', () => {
  it('is refused at once while nobody draws a picker', async () => {
    const { desktop, picks } = await openPage()
    // Registers the page with the shell without adding a subscriber, so the pick arrives but finds
    // no one to show it.
    picks.prepareScreenSharePick('screen')
    desktop.listener(PICK)
    expect(desktop.choose).toHaveBeenCalledWith('r1', null)
    expect([picks.getPendingScreenSharePick(), picks.isScreenSharePickRefused()]).toEqual([null, true])
  })

  it('waits for the choice and is answered once', async () => {
    const { desktop, picks } = await openPage()
    const draw = vi.fn()
    picks.subscribeScreenSharePicks(draw)
    desktop.listener(PICK)
    expect(picks.getPendingScreenSharePick()).toMatchObject({ requestId: 'r1', shareType: 'screen' })
    const choice = { sourceId: 'window:1:0', shareAudio: false }
    picks.chooseScreenShareSource(choice)
    // The first choice has already cleared the pending pick, so this call returns before it can
    // answer or change the outcome.
    picks.chooseScreenShareSource(null)
    expect(desktop.choose.mock.calls).toEqual([['r1', choice]])
    // Once when the pick arrives and once when the choice clears it.
    expect(draw).toHaveBeenCalledTimes(2)
    expect(picks.isScreenSharePickRefused()).toBe(false)
  })

  it("chooses a screen by itself for the computer's sound, if there is one", async () => {
    const { desktop, picks } = await openPage()
    const draw = vi.fn()
    picks.subscribeScreenSharePicks(draw)
    picks.prepareScreenSharePick('computer-audio')
    desktop.listener(PICK)
    // The window is passed over, and `screen:1:0` is the first source of kind `screen`. The answer
    // goes out before anything is published, so no picker is drawn.
    expect(desktop.choose).toHaveBeenCalledWith('r1', { sourceId: 'screen:1:0', shareAudio: true })
    expect(draw).not.toHaveBeenCalled()
    // Only the window is left, so no screen can be chosen automatically and the pick waits for the
    // person, still as `computer-audio`.
    desktop.listener({ ...PICK, requestId: 'r2', sources: SOURCES.slice(0, 1) })
    expect(picks.getPendingScreenSharePick()).toMatchObject({ requestId: 'r2', shareType: 'computer-audio' })
  })

  it('that has a problem is refused and still shown', async () => {
    const { desktop, picks } = await openPage()
    picks.subscribeScreenSharePicks(() => {})
    desktop.listener({ requestId: 'r1', problem: 'screen-recording-permission' })
    expect(picks.getPendingScreenSharePick()).not.toBeNull()
    await expect(picks.openScreenRecordingSettings()).resolves.toBe(false)
    // Closing the picker only clears it. The shell got its `null` when the problem arrived, and a
    // second answer for `r1` must not follow.
    picks.chooseScreenShareSource(null)
    expect(desktop.choose.mock.calls).toEqual([['r1', null]])
    expect(picks.isScreenSharePickRefused()).toBe(true)
  })

  it('is cancelled when the last picker goes', async () => {
    // The two callbacks must be different functions, since listeners are kept in a set and one
    // function added twice would count once.
    const { desktop, picks } = await openPage()
    const [leaveFirst, leaveLast] = [
      picks.subscribeScreenSharePicks(() => {}),
      picks.subscribeScreenSharePicks(vi.fn()),
    ]
    desktop.listener(PICK)
    leaveFirst()
    expect(desktop.choose).not.toHaveBeenCalled()
    leaveLast()
    expect(desktop.choose).toHaveBeenCalledWith('r1', null)
  })

  it('takes fresh sources only while it waits', async () => {
    const { desktop, picks } = await openPage()
    picks.subscribeScreenSharePicks(() => {})
    desktop.listener(PICK)
    await picks.refreshScreenShareSources()
    expect(picks.getPendingScreenSharePick()).toMatchObject({ sources: [{ id: 'screen:3:0' }] })
    // The refresh begins while the pick waits, but its sources arrive after the cancel. The check
    // after the await drops them; otherwise a finished pick would open again.
    const late = picks.refreshScreenShareSources()
    picks.chooseScreenShareSource(null)
    await late
    expect(picks.getPendingScreenSharePick()).toBeNull()
  })
})

describe("a capture through the system's own picker", () => {
  const stream = () => {
    const track = { stop: vi.fn() }
    return { track, media: { getTracks: () => [track] } as unknown as MediaStream }
  }
  // Both the name and the message, compared in lower case, must match for an error to count as a
  // slow choice.
  const slowChoice = new DOMException('Timeout starting video source', 'AbortError')

  it('is asked for again while the page still waits', async () => {
    const { picks } = await openPage()
    // A slow choice is retried only while someone is subscribed; without this line the first
    // rejection would end as a refusal.
    picks.subscribeScreenSharePicks(() => {})
    const { media } = stream()
    const start = vi.fn(async () => media).mockRejectedValueOnce(slowChoice)
    await expect(picks.requestDisplayMediaGuarded(start)).resolves.toBe(media)
  })

  it('is stopped when the page gave up meanwhile', async () => {
    const { picks } = await openPage()
    const leave = picks.subscribeScreenSharePicks(() => {})
    const { media, track } = stream()
    const start = async () => {
      // Leaving as the last subscriber raises the generation while the capture is starting, so the
      // stream arrives unwanted. Its tracks must be stopped, or the capture would run on with
      // nobody holding it.
      leave()
      return media
    }
    await expect(picks.requestDisplayMediaGuarded(start)).rejects.toMatchObject({ name: 'NotAllowedError' })
    expect(track.stop).toHaveBeenCalled()
  })

  // Nobody subscribes here, so even the slow choice is not retried. It and `NotReadableError` turn
  // into a refusal by the user, while other errors pass through unchanged.
  it.each([
    [slowChoice, 'NotAllowedError'],
    [new DOMException('in use', 'NotReadableError'), 'NotAllowedError'],
    [new DOMException('no source', 'NotFoundError'), 'NotFoundError'],
  ])('fails with %s as %s', async (error, name) => {
    const { picks } = await openPage()
    await expect(picks.requestDisplayMediaGuarded(() => Promise.reject(error))).rejects.toMatchObject({
      name,
    })
  })
})

it('outside the desktop shell nothing happens', async () => {
  vi.resetModules()
  const picks = await import('@/lib/platform/screenSharePicks')
  picks.prepareScreenSharePick('screen')
  picks.subscribeScreenSharePicks(() => {})()
  expect([hasDesktopScreenSharePicker(), canShareDesktopSound()]).toEqual([false, false])
  // Without a bridge the optional chain yields `undefined` rather than a promise, which callers
  // can tell from the `false` of a failed attempt.
  expect(picks.openScreenRecordingSettings()).toBeUndefined()
})
