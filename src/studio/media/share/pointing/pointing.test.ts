/*
 * Checks which toast a person sees when the room turns down their laser claim, by running the real
 * toggleLaser against a test studio.
 */
import { expect, it } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { createTestStudio } from '../../../testing/createTestStudio'
import { pointingOf } from './Pointing'

// not_connected has no entry in REFUSALS, so it stands for the reasons that get the general text.
it.each([
  ['in_use', 'Laser pointer unavailable', 'Somebody else is using the laser pointer.'],
  ['disabled_by_host', 'Laser pointer unavailable', 'The host has turned the laser pointer off'],
  ['not_connected', "That didn't reach the room", 'Check your meeting connection and try again.'],
])('tells a refused laser (%s) from one that never reached the room', async (reason, title, description) => {
  const toasts = collectToasts()
  // With allowed false and no success, reportFailure goes on to the toast.
  const { studio } = createTestStudio({
    as: 'host',
    room: { emitLaserPointerClaim: async () => ({ allowed: false, reason }) },
  })
  await pointingOf(studio).toggleLaser()
  expect(toasts.shown).toMatchObject([{ title, description }])
})
