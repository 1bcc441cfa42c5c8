/*
 * Plays short scripts against the interruption guard and the remote mute tracker and compares the
 * outcome. Guard scripts run on a clock moved by hand and give the order in which playback and
 * microphone are restored. Tracker scripts go pass by pass, with an update for every remote before
 * the prune.
 */
import { expect, it } from 'vitest'
import { createAudioInterruptionGuard } from './createAudioInterruptionGuard'
import { createRemoteMuteTracker } from './createRemoteMuteTracker'

/** Plays reports such as "native+", "webkit-", "3s" and "new-mic"; returns what the guard did. */
function guardDoes(reports: string): string {
  const done: string[] = []
  let now = 100_000
  let micTrack = 0
  const guard = createAudioInterruptionGuard({
    getState: () => ({
      joined: true,
      leaving: false,
      hasMicTrack: true,
      micTrack,
      recoveryRequired: false,
      micOn: true,
    }),
    restorePlayback: () => done.push('play'),
    scheduleMicRecovery: () => done.push('mic'),
    now: () => now,
  })
  const steps: Record<string, () => unknown> = {
    'webkit+': guard.onWebkitStart,
    'webkit-': guard.onWebkitEnd,
    'native+': () => guard.onNativeRoute('interruption-started'),
    'native-': () => guard.onNativeRoute('interruption-ended'),
    'new-mic': () => (micTrack += 1),
    release: guard.release,
  }
  // A report without a step of its own is a wait: '16s' is read as 16 and moves the clock by
  // 16,000 ms.
  for (const report of reports.split(' '))
    (steps[report] ?? (() => (now += Number.parseInt(report) * 1_000)))()
  return done.join(' ')
}

// In the first row the native end closes the interruption. The webkit end then finds no start, and
// the second native end comes 8 s after the pair, inside the 15 s window. In the second row 16 s
// is past that window, so both are restored again.
it.each([
  ['webkit+ native+ native- 3s webkit- 5s native-', 'play mic'],
  ['native+ native- 16s native-', 'play mic play mic'],
  ['native+ native- 4s webkit+ new-mic webkit-', 'play mic play'],
  ['native- 2s native-', 'play mic'],
  ['webkit+ native-', ''],
  ['release', ''],
  ['webkit+ release 99s native-', 'play mic'],
])('makes one end of %s', (reports, expected) => {
  expect(guardDoes(reports)).toBe(expected)
})

it.each([
  ['all muted twice is a call', ['mm', 'mm'], true],
  ['one voice left is none', ['mm', 'mu'], false],
  ['somebody heard twice ends it', ['mm', 'mm', 'mu', 'mu'], false],
  ['the last muted track going away does not end it', ['m', 'm', 'g'], true],
])('remote sound: %s', (_case, passes, isInterrupted) => {
  const tracker = createRemoteMuteTracker()
  for (const pass of passes) {
    const reports = pass.split('')
    reports.forEach((report, uid) =>
      tracker.update(`${uid}`, { muted: report === 'm', gone: report === 'g' }),
    )
    // A remote whose track is gone still counts as present here; without its uid the tracker would
    // drop it and end the interruption.
    tracker.pruneTo(new Set(reports.map((_, uid) => `${uid}`)))
  }
  expect(tracker.isInterrupted()).toBe(isInterrupted)
})
