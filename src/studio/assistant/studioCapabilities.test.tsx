/*
 * Checks, against a faked library answer, that showing an element reads the library again instead
 * of relying on an earlier look.
 */
import { expect, test } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { createTestStudio } from '../testing/createTestStudio'
import { createStudioRoomTools } from './studioCapabilities'

test('Oxa finds an element that was made after she first looked', async () => {
  // The fake API hands out this same array on each request, so the push below changes what the
  // next request answers.
  const elements: object[] = []
  fakeApi({ '*': () => ({ folders: [{ id: 'f', elements }] }) })
  const { studio } = createTestStudio({ as: 'host', room: { meetingId: 'demo' } })
  const tools = createStudioRoomTools(studio)
  const { meetingId } = studio.room.get()
  const look = () => tools.look({ meetingId, action: 'show_element', args: { element: 'Lunch' } })
  expect(await look()).toMatchObject({ ok: false })
  elements.push({ id: 'lunch', type: 'poll', name: 'Lunch' })
  expect(await look()).toMatchObject({ ok: true, data: { targets: ['lunch'] } })
})
