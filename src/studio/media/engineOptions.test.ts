/*
 * Checks that the engine is told the name and photo from the room's list of people, once the room
 * has sent it.
 */
import { expect, it, vi } from 'vitest'
import type { RoomParticipant } from '@protocol/room/records'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { createTestStudio } from '../testing/createTestStudio'
import { followEngineOptions } from './engineOptions'

it("shows a person's own tile with the photo and name that all others see", () => {
  const { studio, room } = createTestStudio({ as: 'host' })
  const setOptions = vi.fn<Parameters<typeof followEngineOptions>[1]>()
  const life = new AbortController()
  followEngineOptions(studio, setOptions, life.signal)
  const own = { displayName: 'Hana K.', avatar: '/api/files/hana.png' } as RoomParticipant
  // The person's own entry is found by media uid, so the key must be that one.
  const participants = { [studio.entry.get().mediaUid]: own }
  room.patch({ snapshot: { ...EMPTY_SNAPSHOT, participants } })
  // Options from before the patch may have been passed already, so only the last call counts.
  expect(setOptions.mock.lastCall?.[0]).toMatchObject({
    localDisplayName: 'Hana K.',
    localAvatar: '/api/files/hana.png',
  })
  life.abort()
})
