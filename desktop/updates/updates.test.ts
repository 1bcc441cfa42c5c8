/*
 * Starts a whole test shell for nearly every case, moves its clock and compares what the updater,
 * the dialogs and the pages have recorded. The start helpers build on each other: one gets past
 * the first check, the next also finishes a download. Offers, answers and interruptions are set on
 * the shell before the step that uses them. A test calls settle or passes time before it looks at
 * work that goes on after a command. The last table checks the reading of signatures without a
 * shell.
 */
import { expect, test } from 'vitest'
import { DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import { MINUTE_MS } from '@protocol/durations'
import { settle } from '../testing/MovableClock'
import { startTestShell, type TestShell, type TestShellOptions } from '../testing/startTestShell'
import { isSignedMacCodeSignOutput } from './codeSignature'

/**
 * Later tests compare their options with this very object, so a copy of it would not count as
 * macOS there.
 */
const MAC: TestShellOptions = { platform: 'darwin', systemVersion: '15.1' }

/** An installed app whose first check, 12 seconds after the start, has found nothing new. */
async function startAfterFirstCheck(options?: TestShellOptions): Promise<TestShell> {
  const shell = await startTestShell(options)
  await shell.clock.pass(12_000)
  expect(await shell.updateStatus()).toMatchObject({ phase: 'current' })
  return shell
}

/** …and which has meanwhile loaded version 2.0.0. */
async function startWithUpdate(options?: TestShellOptions): Promise<TestShell> {
  const shell = await startAfterFirstCheck(options)
  // Offered only now, so that the first check in the helper above still finds nothing.
  shell.updater.offered = '2.0.0'
  await shell.run('check-for-updates')
  await settle()
  // On macOS this leaves the status at 'downloading' with 100 percent, until macUpdater reports
  // too.
  shell.updater.finishDownload()
  return shell
}

const refocus = async (shell: TestShell) => {
  shell.window().blur()
  shell.window().focus()
  await settle()
}

test.each<[string, TestShellOptions, string]>([
  ['from its sources', { isPackaged: false, env: { HALVO_DESKTOP_UPDATES: 'off' } }, 'dev'],
  ['switched off', { env: { HALVO_DESKTOP_UPDATES: 'off' } }, 'off'],
  ['signed ad hoc', { ...MAC, prepare: (shell) => (shell.signature = 'Signature=adhoc') }, 'unsigned'],
])('an app %s never looks for updates', async (_, options, reason) => {
  const shell = await startTestShell(options)
  // Five hours cover both the startup check and the first tick of the four-hour timer. The command
  // after it tries the manual way.
  await shell.clock.pass(5 * 60 * MINUTE_MS)
  await shell.run('check-for-updates')
  expect(shell.updater.checks).toBe(0)
  expect(await shell.updateStatus()).toEqual({ phase: 'unavailable', reason })
})

test('checks come after a while, on a return to the app, and every four hours', async () => {
  const shell = await startTestShell()
  const checksAfter = async (ms: number, act = refocus) => {
    await shell.clock.pass(ms)
    await act(shell)
    return shell.updater.checks
  }
  // 11 seconds after the start, a return to the app is still within the startup delay of 12.
  expect(await checksAfter(11_000)).toBe(0)
  // The startup timer checks at 12 seconds. The return to the app in the same moment falls into
  // the cooldown and adds nothing.
  expect(await checksAfter(1_000)).toBe(1)
  expect(await checksAfter(MINUTE_MS)).toBe(1)
  // Now 180 seconds have passed since the last check, more than the 120 that a return to the app
  // needs; the 60 before were too few.
  expect(await checksAfter(2 * MINUTE_MS)).toBe(2)
  const openSettings = async () => {
    await shell.run('refresh-update-status')
  }
  expect(await checksAfter(10_000, openSettings)).toBe(2)
  // Settings need 15 seconds since the last check: 10 were too few, 20 are enough.
  expect(await checksAfter(10_000, openSettings)).toBe(3)
  // The app has run for 212 seconds here, so exactly one tick of the timer, four hours after the
  // start, falls into this stretch.
  await shell.clock.pass(4 * 60 * MINUTE_MS)
  expect(shell.updater.checks).toBe(4)
})

test('an update loads, shows its progress and is offered once', async () => {
  const shell = await startAfterFirstCheck()
  shell.updater.offered = '2.0.0'
  await shell.run('check-for-updates')
  await settle()
  // autoDownload is off, so this one download was started by the shell itself after the check.
  expect(shell.updater).toMatchObject({ downloads: 1, autoDownload: false, autoInstallOnAppQuit: true })
  const pushed = () =>
    shell.page().received.filter(({ channel }) => channel === DESKTOP_CHANNELS.appState).length
  const before = pushed()
  // These become 41, 41 and 42, so the second one pushes no status.
  for (const percent of [41.2, 41.7, 41.96]) shell.updater.emit('download-progress', { percent })
  expect(await shell.updateStatus()).toEqual({ phase: 'downloading', version: '2.0.0', percent: 42 })
  expect(pushed() - before).toBe(2)

  shell.updater.finishDownload()
  // Answer 1 puts the restart off, so nothing is installed below.
  shell.answer = 1
  await shell.clock.pass(3_000)
  expect(shell.questions).toMatchObject([{ message: 'Halvo Studio version 2.0.0 is ready to install.' }])
  // The same version is reported a second time and must not bring a second question.
  shell.updater.finishDownload()
  await shell.clock.pass(MINUTE_MS)
  expect(shell.questions).toHaveLength(1)
  expect(shell.updater.installs).toEqual([])
  expect(await shell.updateStatus()).toEqual({ phase: 'ready', version: '2.0.0' })
})

test('nothing looks, loads or asks while somebody is in a meeting', async () => {
  const shell = await startAfterFirstCheck()
  shell.setLive(true)
  await shell.clock.pass(4 * 60 * MINUTE_MS)
  await refocus(shell)
  // Still the one check from the start: neither the timer's tick nor the return to the app has
  // added another.
  expect(shell.updater.checks).toBe(1)

  // A person who asks for the update gets it during a meeting, but the restart still waits.
  shell.updater.offered = '2.0.0'
  await shell.run('check-for-updates')
  await settle()
  shell.updater.finishDownload()
  await shell.clock.pass(MINUTE_MS)
  expect(shell.questions).toHaveLength(0)
  shell.setLive(false)
  // Two seconds are too short for the question to appear, and the next meeting holds it back
  // again.
  await shell.clock.pass(2_000)
  shell.setLive(true)
  await shell.clock.pass(MINUTE_MS)
  expect(shell.questions).toHaveLength(0)
  // The page is left without setLive(false). That ends its meeting as well, and the question comes
  // within three seconds.
  await shell.page().loadURL('halvo-studio://app/Dashboard')
  shell.answer = 1
  await shell.clock.pass(3_000)
  expect(shell.questions).toHaveLength(1)
})

test('a meeting that begins while the feed is asked puts the download off until it ends', async () => {
  const shell = await startTestShell()
  shell.updater.offered = '2.0.0'
  // The meeting starts after the check was allowed but before its result is used.
  shell.updater.whileChecking = async () => shell.setLive(true)
  await shell.clock.pass(12_000)
  expect(await shell.updateStatus()).toEqual({ phase: 'idle' })
  expect(shell.updater.downloads).toBe(0)
  // Without this the second check would start a meeting again and be put off like the first.
  shell.updater.whileChecking = async () => {}
  shell.setLive(false)
  await settle()
  // The feed is asked a second time after the meeting; the earlier result is not kept for the
  // download.
  expect(shell.updater).toMatchObject({ checks: 2, downloads: 1 })
})

test('"Restart and update" during a meeting waits for its end', async () => {
  const shell = await startWithUpdate()
  shell.answer = 0
  // The meeting begins while the question is open, so the answer 0 comes too late to restart at
  // once.
  shell.whileAsked = () => shell.setLive(true)
  await shell.clock.pass(MINUTE_MS)
  expect(shell.questions).toHaveLength(1)
  expect(shell.updater.installs).toEqual([])
  shell.whileAsked = () => {}
  shell.setLive(false)
  await shell.clock.pass(3_000)
  // The consent from before the meeting is not used: the question comes again, and this time its
  // answer installs.
  expect(shell.questions).toHaveLength(2)
  expect(shell.updater.installs).toHaveLength(1)
})

test('a restart asks before it ends a meeting in another window', async () => {
  const shell = await startWithUpdate()
  const studio = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  shell.setLive(true, studio!)
  // Answer 1 is to stay, and nothing is installed; answer 0 is to leave, and the restart goes on.
  // The question is the same both times.
  for (const [answer, installs] of [
    [1, 0],
    [0, 1],
  ] as const) {
    shell.answer = answer
    await shell.run('install-update')
    await settle()
    expect(shell.questions.at(-1)).toMatchObject({ detail: 'You are in a live session.' })
    expect(shell.updater.installs).toHaveLength(installs)
  }
})

test('a restart first takes every page out; one that stays calls it off', async () => {
  const shell = await startWithUpdate()
  const studio = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  if (studio) studio.hasUnsavedWork = true
  shell.answer = 1
  await shell.run('install-update')
  await settle()
  expect(shell.updater.installs).toEqual([])
  // The first page had nothing to keep it, yet it is back at its address because the other one
  // stayed.
  expect(shell.page().getURL()).toBe('halvo-studio://app/')
  expect(studio?.getURL()).toBe('halvo-studio://app/Studio')
  // A restart that was called off is no failed install, so installFailed is absent and the update
  // can be tried again.
  expect(await shell.updateStatus()).toEqual({ phase: 'ready', version: '2.0.0' })

  shell.answer = 0
  await shell.run('install-update')
  await settle()
  expect(shell.updater.installs).toEqual([[true, true]])
  expect(studio?.getURL()).toMatch(/updating\.html$/)
})

test.each([
  { system: 'Windows', options: {}, status: { phase: 'ready', version: '2.0.0', installFailed: true } },
  { system: 'macOS', options: MAC, status: { phase: 'error', installFailed: true } },
])('the windows come back on $system when the installer never takes over', async ({ options, status }) => {
  const shell = await startWithUpdate(options)
  // Without this report from the system the update would not be ready on macOS, and the install
  // command would do nothing.
  if (options === MAC) shell.macUpdater.emit('update-downloaded')
  await shell.run('install-update')
  await shell.clock.pass(59_000)
  expect(shell.page().getURL()).toMatch(/updating\.html$/)
  // This completes 60 seconds, the time after which the shell stops waiting for the installer.
  await shell.clock.pass(1_000)
  expect(shell.page().getURL()).toBe('halvo-studio://app/Dashboard?tab=desktop')
  expect(await shell.updateStatus()).toEqual(status)

  const { checks } = shell.updater
  await shell.clock.pass(4 * 60 * MINUTE_MS)
  // No automatic check follows a failed install: on Windows the phase is still 'ready', on macOS
  // installFailed prevents it.
  expect(shell.updater.checks).toBe(checks)
  // macOS has to look for the version again, which gives one more check and no install. Windows
  // installs the same download a second time without a check.
  await shell.run(options === MAC ? 'check-for-updates' : 'install-update')
  await settle()
  expect([shell.updater.checks - checks, shell.updater.installs.length]).toEqual(
    options === MAC ? [1, 1] : [0, 2],
  )
})

test('an installer that reports an error brings the windows back at once', async () => {
  const shell = await startWithUpdate()
  await shell.run('install-update')
  await settle()
  shell.updater.emit('error', new Error('no space left'))
  expect(await shell.updateStatus()).toMatchObject({ phase: 'ready', installFailed: true })
  // The status is already set; passing no time at all is enough for the page to be loaded again.
  await shell.clock.pass(0)
  expect(shell.page().getURL()).toMatch(/tab=desktop$/)
})

test('macOS offers a download only after the system has verified it', async () => {
  const verified = await startWithUpdate(MAC)
  expect(await verified.updateStatus()).toEqual({ phase: 'downloading', version: '2.0.0', percent: 100 })
  verified.macUpdater.emit('update-downloaded')
  expect(await verified.updateStatus()).toEqual({ phase: 'ready', version: '2.0.0' })

  const silent = await startWithUpdate(MAC)
  // Two minutes without a word from the system are long enough for the staging to fail.
  await silent.clock.pass(2 * MINUTE_MS)
  expect(await silent.updateStatus()).toEqual({ phase: 'error' })
  // A report that comes after the failure must not turn the error into a ready update.
  silent.macUpdater.emit('update-downloaded')
  expect(await silent.updateStatus()).toEqual({ phase: 'error' })
})

test('a check that fails is followed by the next one', async () => {
  const shell = await startAfterFirstCheck()
  shell.updater.whileChecking = async () => Promise.reject(new Error('offline'))
  await shell.run('check-for-updates')
  await settle()
  expect(await shell.updateStatus()).toEqual({ phase: 'error' })
  shell.updater.whileChecking = async () => {}
  // The failed check counts for the cooldown, so a return to the app needs these two minutes
  // before it checks again.
  await shell.clock.pass(2 * MINUTE_MS)
  await refocus(shell)
  expect(await shell.updateStatus()).toMatchObject({ phase: 'current' })
})

// Only an authority together with a real team identifier counts. A team that is 'not set' fails,
// and so does an ad-hoc signature, even when both others are present.
test.each([
  ['Authority=Developer ID Application\nTeamIdentifier=ABCDE12345', true],
  ['Authority = Developer ID\nTeamIdentifier = not set', false],
  ['Authority=Developer ID\nTeamIdentifier=ABCDE12345\nSignature=AdHoc', false],
  ['TeamIdentifier=ABCDE12345', false],
  ['', false],
])('a signature %j counts: %s', (output, isSigned) => {
  expect(isSignedMacCodeSignOutput(output)).toBe(isSigned)
})
