/*
 * Feeds the sampler invented times and checks how many breadcrumbs and messages come out.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { TranslatedTrackHealth } from './TranslatedTrackHealth'

it('samples every ten seconds, and reports each kind of anomaly once', () => {
  const reporter = { captureMessage: vi.fn<(message: string) => void>(), addBreadcrumb: vi.fn<() => void>() }
  window.halvoCrashReporter = reporter
  onTestFinished(() => {
    delete window.halvoCrashReporter
  })
  const health = new TranslatedTrackHealth()
  const voice = { sourceUid: '7', track: { isPlaying: true }, plays: 1 }
  const rows = new Map([['1', voice]])
  const getRemoteAudioStats = () => ({ 1: { receivePacketsDiscarded: 2 } }) as never
  const tick = (now: number) => health.tick(rows, { connectionState: 'CONNECTED', getRemoteAudioStats }, now)
  tick(0)
  voice.plays += 3
  rows.set('2', { ...voice, plays: 1 })
  // Too early for a sample, so both changes show up only at 10,000: plays went from 1 to 4, and
  // two rows share source 7.
  tick(500)
  tick(10_000)
  // Another rise of three, but replay is already reported, so this sample leaves only a
  // breadcrumb.
  voice.plays += 3
  tick(20_000)
  expect(reporter.addBreadcrumb).toHaveBeenCalledTimes(3)
  expect(reporter.captureMessage.mock.calls.map(([message]) => message)).toEqual([
    'translated track alert [discard]',
    'translated track alert [replay,duplicate-speaker]',
  ])
})
