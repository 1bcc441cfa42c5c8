/*
 * Walks one person from outside the roster to co-host, guest and co-host again, and counts the
 * toasts.
 */
import { expect, it, onTestFinished } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { createTestStudio } from '../testing/createTestStudio'
import { tellOfCoHosting } from './tellOfCoHosting'

it('tells a guest who is made co-host, and nobody who comes in as one', () => {
  const toasts = collectToasts()
  const stay = new AbortController()
  onTestFinished(() => stay.abort())
  const { studio, room } = createTestStudio({ room: { rosterIncludesSelf: false, cohostIds: ['me'] } })
  tellOfCoHosting(studio, stay.signal)
  room.patch({ rosterIncludesSelf: true })
  // Going from away straight to co-host stays silent; only the later step from guest to co-host
  // adds a toast.
  expect(toasts.shown).toEqual([])
  room.patch({ cohostIds: [] })
  room.patch({ cohostIds: ['me'] })
  expect(toasts.shown).toHaveLength(1)
})
