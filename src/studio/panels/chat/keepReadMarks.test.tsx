/*
 * Opens several pages in turn over the same session storage, which stands for a reload of one
 * browser tab.
 */
import { expect, it, onTestFinished } from 'vitest'
import { createTestStudio } from '../../testing/createTestStudio'
import { chatOf } from './chatOf'
import { keepReadMarks } from './keepReadMarks'

it('knows after a reload what was read of this session, and nothing of another', () => {
  const stay = new AbortController()
  onTestFinished(() => stay.abort())
  onTestFinished(() => sessionStorage.clear())
  const openPage = (liveSessionId: string) => {
    const { studio, room } = createTestStudio({ room: { liveSessionId } })
    keepReadMarks(studio, stay.signal)
    return { room, marks: chatOf(studio).readMarks }
  }
  openPage('demo-1').marks.patch({ everyone: 'm7' })
  // After a reload the session is not known at first, so nothing may be restored until its id
  // arrives.
  const reloaded = openPage('')
  expect(reloaded.marks.get()).toEqual({})
  reloaded.room.patch({ liveSessionId: 'demo-1' })
  expect(reloaded.marks.get()).toEqual({ everyone: 'm7' })
  // The stored marks belong to demo-1, so a page in demo-2 starts with none.
  expect(openPage('demo-2').marks.get()).toEqual({})
})
