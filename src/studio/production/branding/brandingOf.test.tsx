import { afterEach, expect, it, vi } from 'vitest'
import { createTestStudio } from '../../testing/createTestStudio'
import { brandingOf } from './brandingOf'

afterEach(() => void vi.useRealTimers())

/** A host whose room tells of each brand that reaches it. */
function openBranding() {
  vi.useFakeTimers()
  const emitBrandKitUpdate = vi.fn((liveBrandKit: object) => {
    if (room.get().isRoomJoinConfirmed) room.patch({ liveBrandKit: { ...liveBrandKit } })
  })
  const { studio, room } = createTestStudio({ as: 'host', room: { emitBrandKitUpdate } })
  return { ...brandingOf(studio), room, emitBrandKitUpdate }
}

it("keeps what is being typed against a late echo, and another host's change with it", () => {
  const { current, change, room, emitBrandKitUpdate } = openBranding()

  change({ lowerThirdName: 'Hana' })
  room.patch({ liveBrandKit: { lowerThirdName: 'Ha', frameColor: '#ff8800' } })
  change({ logoUrl: '/late.png' })
  vi.advanceTimersByTime(200)
  expect(emitBrandKitUpdate.mock.calls).toMatchObject([
    [{ lowerThirdName: 'Hana', frameColor: '#ff8800', logoUrl: '/late.png' }],
  ])

  vi.advanceTimersByTime(2_000)
  room.patch({ liveBrandKit: { lowerThirdName: 'Nora' } })
  expect(current.get().lowerThirdName).toBe('Nora')
})

it.each([200, 5_000])('sends again what was changed during a break of %d ms', (breakMs) => {
  const { current, change, room } = openBranding()
  room.patch({ isRoomJoinConfirmed: false })
  change({ lowerThirdName: 'Hana' })
  vi.advanceTimersByTime(breakMs)
  room.patch({ isRoomJoinConfirmed: true, liveBrandKit: { lowerThirdName: 'Before' } })
  vi.advanceTimersByTime(5_000)
  expect([current.get().lowerThirdName, room.get().liveBrandKit]).toMatchObject([
    'Hana',
    { lowerThirdName: 'Hana' },
  ])
})

it('sends again what a link took that was dead already, but not without end', () => {
  const { change, room, emitBrandKitUpdate } = openBranding()
  emitBrandKitUpdate.mockImplementationOnce(() => {})
  change({ lowerThirdName: 'Hana' })
  vi.advanceTimersByTime(5_000)
  expect(room.get().liveBrandKit).toMatchObject({ lowerThirdName: 'Hana' })

  emitBrandKitUpdate.mockClear().mockImplementation(() => {})
  change({ lowerThirdName: 'Refused' })
  vi.advanceTimersByTime(300_000)
  expect(emitBrandKitUpdate).toHaveBeenCalledTimes(21)
})
