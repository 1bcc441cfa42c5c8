/*
 * Drives screen sharing through a test shell, from the page's capture request to the stream it
 * gets. The helper share starts a request, waits until the picker's message has arrived, and
 * returns a way to choose, so the tests can decide when and how a request ends. They cover the
 * offered sources, sound, the ways to end without a stream, refreshing, refused askers and the
 * macOS permission.
 */
import { expect, test } from 'vitest'
import { DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import type { ScreenSharePick } from '@/lib/platform/desktopBridge'
import { settle } from '../testing/MovableClock'
import { startTestShell, type TestShell } from '../testing/startTestShell'

/**
 * Differs from the next system only in the build number, 22631 against 19045, and that alone
 * decides in these tests whether system sound is offered.
 */
const WINDOWS_11 = { platform: 'win32', systemVersion: '10.0.22631' } as const
const WINDOWS_10 = { platform: 'win32', systemVersion: '10.0.19045' } as const
const APP = { securityOrigin: 'halvo-studio://app' }

/**
 * Leaves out the variant that reports a problem, which has no sources.
 */
type OpenPick = Extract<ScreenSharePick, { sources: unknown }>

/** Starts sharing from the page. Returns what the picker shows, and what the page will get. */
async function share(shell: TestShell, facts: object = {}) {
  const page = shell.page()
  const stream = shell.session().capture(page.frame, { ...APP, ...facts })
  // Lets the shell's waiting steps finish, so that the message has arrived before it is read.
  await settle()
  // The cast is not checked. In the macOS test the message reports a problem instead, and only its
  // requestId may be used.
  const pick = page.lastReceived(DESKTOP_CHANNELS.screenSharePick) as OpenPick
  const choose = (sourceId: string, shareAudio = false) =>
    shell.ask(page, DESKTOP_CHANNELS.screenShareChoice, pick.requestId, { sourceId, shareAudio })
  // The stream is still a promise here. It sits inside an object so that awaiting share does not
  // wait for it, since it settles only after a choice.
  return { stream, pick, choose }
}

test('the page picks from screens and windows, never the shell itself', async () => {
  const shell = await startTestShell()
  const ownWindow = shell.window().getMediaSourceId()
  // The shell's own window is put among the sources on purpose; it has to be missing from the pick
  // below.
  shell.sources.push({ id: 'window:7:0', name: 'Slides' }, { id: ownWindow, name: 'Halvo Studio' })
  const { pick, choose, stream } = await share(shell)
  expect(pick.sources.map(({ name, kind }) => [name, kind])).toEqual([
    ['Entire screen', 'screen'],
    ['Slides', 'window'],
  ])
  expect(await choose('window:7:0')).toBe(true)
  expect(await stream).toEqual({ video: { id: 'window:7:0', name: 'Slides' } })
  // The first choice closed the request, so a second one finds nothing to answer.
  expect(await choose('screen:0:0')).toBe(false)
})

test.each([
  { system: WINDOWS_11, audioRequested: true, hasSound: true },
  { system: WINDOWS_11, audioRequested: false, hasSound: false },
  { system: WINDOWS_10, audioRequested: true, hasSound: false },
])(
  'sound comes along only where it brings no echo: $hasSound',
  async ({ system, audioRequested, hasSound }) => {
    const shell = await startTestShell(system)
    const { pick, choose, stream } = await share(shell, { audioRequested })
    expect(pick.systemAudio).toBe(hasSound)
    // Sound is asked for in all three rows, so the result depends on the system and on
    // audioRequested, not on the choice.
    await choose('screen:0:0', true)
    expect('audio' in ((await stream) ?? {})).toBe(hasSound)
  },
)

test('a newer request, a choice that was never offered and a page that leaves all end without a stream', async () => {
  const shell = await startTestShell()
  const first = await share(shell)
  const second = await share(shell)
  // Starting the second request ended the first with null, and its id no longer counts.
  expect(await first.stream).toBeNull()
  expect(await first.choose('screen:0:0')).toBe(false)
  // True although the source is unknown: the choice did answer the request, but with no stream.
  expect(await second.choose('window:99:0')).toBe(true)
  expect(await second.stream).toBeNull()

  for (const leave of [() => void shell.page().loadURL('halvo-studio://app/x'), () => shell.page().crash()]) {
    const { stream } = await share(shell)
    shell.page().emit('did-start-navigation', { isMainFrame: true, isSameDocument: true })
    leave()
    expect(await stream).toBeNull()
  }
})

test('a window that was opened meanwhile can be picked after a refresh', async () => {
  const shell = await startTestShell()
  const { pick, choose, stream } = await share(shell)
  // The new list lacks screen:0:0, yet choosing it below succeeds, because whatever was offered
  // once for a request stays valid.
  shell.sources = [{ id: 'window:8:0', name: 'New' }]
  const list = await shell.ask(shell.page(), DESKTOP_CHANNELS.screenShareRefresh, pick.requestId)
  expect(list).toMatchObject([{ id: 'window:8:0' }])
  await choose('screen:0:0')
  expect(await stream).toMatchObject({ video: { id: 'screen:0:0' } })
})

test('only the top frame of an app page, after a press of the person, can ask', async () => {
  const shell = await startTestShell()
  const { frame } = shell.page()
  const session = shell.session()
  // Each of the four calls breaks one condition: a frame with a parent, no press, a foreign
  // origin, and no frame at all. The last line of the test shows that no picker was bothered.
  expect(await session.capture({ ...frame, parent: frame }, APP)).toBeNull()
  expect(await session.capture(frame, { ...APP, userGesture: false })).toBeNull()
  expect(await session.capture(frame, { securityOrigin: 'https://example.com' })).toBeNull()
  expect(await session.capture(null, APP)).toBeNull()
  expect(shell.page().lastReceived(DESKTOP_CHANNELS.screenSharePick)).toBeUndefined()
})

test('older macOS first needs its permission, and the page can lead to it', async () => {
  const shell = await startTestShell({
    platform: 'darwin',
    systemVersion: '14.5',
    prepare: (fresh) => (fresh.screenAccess = 'denied'),
  })
  const { pick, choose, stream } = await share(shell)
  // Comparing the id with itself accepts any id; the point is that the message holds nothing
  // besides the problem.
  expect(pick).toEqual({ requestId: pick.requestId, problem: 'screen-recording-permission' })
  expect(await shell.ask(shell.page(), DESKTOP_CHANNELS.openScreenRecordingSettings)).toBe(true)
  expect(shell.opened).toEqual([expect.stringContaining('Privacy_ScreenCapture')])
  // No sources were offered along with the problem, so even a usual id ends without a stream.
  await choose('screen:0:0')
  expect(await stream).toBeNull()
})
