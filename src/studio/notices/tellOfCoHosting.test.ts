import { expect, it, onTestFinished, vi } from 'vitest'
import { toast } from '@/lib/toasts/toast'
import { createTestStudio } from '../testing/createTestStudio'
import { tellOfCoHosting } from './tellOfCoHosting'

it('tells a guest who is made co-host, and nobody who comes in as one', () => {
  const tell = vi.spyOn(toast, 'success').mockReturnValue(undefined)
  onTestFinished(() => tell.mockRestore())
  const stay = new AbortController()
  onTestFinished(() => stay.abort())
  const { studio, room } = createTestStudio({ room: { rosterIncludesSelf: false, cohostIds: ['me'] } })
  tellOfCoHosting(studio, stay.signal)
  room.patch({ rosterIncludesSelf: true })
  expect(tell).not.toHaveBeenCalled()
  room.patch({ cohostIds: [] })
  room.patch({ cohostIds: ['me'] })
  expect(tell).toHaveBeenCalledOnce()
})
