/*
 * Runs a session with the subscription manager switched off by the build settings and checks what
 * is subscribed for twelve remotes: everything at first, then the pictures on stage only, and
 * nothing more of a participant in the green room.
 */
import { expect, it, vi } from 'vitest'
import { subscriptionDiagnostics } from '../subscriptions/diagnostics'
import { startTestSession } from '../testing/startTestSession'

vi.mock('@/lib/settings/buildEnv', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BUILD_ENV: { SUBSCRIPTION_MANAGER: 'off' },
}))

it('receives all sound and the pictures on stage without the manager, and keeps the green room out', async () => {
  // Twelve cameras are more than the nine up to which every picture is received.
  const all = Array.from({ length: 12 }, (_, index) => 2_000_000 + index)
  const anna = startTestSession({ participants: { 2_000_000: { participantId: 'ben' } } })
  await anna.meets(all)
  await anna.waits()
  expect([anna.sees(), anna.hears(), subscriptionDiagnostics.get().dryRun]).toEqual([all, all, true])

  anna.session().setDesiredVideoUids(all.slice(0, 2))
  await anna.waits(16_000)
  expect([anna.sees(), anna.hears()]).toEqual([all.slice(0, 2), all])

  await anna.isTold({ greenRoomParticipants: ['ben'] })
  expect(anna.calls('unsubscribe').slice(-2)).toEqual([
    'unsubscribe 2000000 audio',
    'unsubscribe 2000000 video',
  ])
})
