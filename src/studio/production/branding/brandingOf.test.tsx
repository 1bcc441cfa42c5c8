import { afterEach, expect, it, vi } from 'vitest'
import { createTestStudio } from '../../testing/createTestStudio'
import { brandingOf } from './brandingOf'

afterEach(() => void vi.useRealTimers())

it("keeps what is being typed against a late echo, and another host's change with it", () => {
  vi.useFakeTimers()
  const emitBrandKitUpdate = vi.fn()
  const { studio, room } = createTestStudio({ as: 'host', room: { emitBrandKitUpdate } })
  const { current, change } = brandingOf(studio)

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
