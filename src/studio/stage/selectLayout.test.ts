/*
 * Checks when a host's layout choice stays their own and when it goes to the room, using a test
 * studio whose emitStageLayout is a mock. The mock accepts each request but leaves the room's
 * state alone, so a test patches the room itself where it needs the shared layout to change.
 */
import { expect, it, vi } from 'vitest'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { createTestStudio } from '../testing/createTestStudio'
import { selectLayout, selectShareLayout, shareLayout } from './selectLayout'
import { choicesThatCount, ownViewOf, peopleLayout } from './shownLayout'

function host(sessionType: string) {
  const emitStageLayout = vi.fn<MeetingStateValue['emitStageLayout']>(async () => ({ ok: true }))
  const { studio, room } = createTestStudio({ as: 'host', entry: { sessionType }, room: { emitStageLayout } })
  // Splicing empties the record of calls, so each use returns only what was sent since the one
  // before.
  const sent = () => emitStageLayout.mock.calls.splice(0).map(([layouts]) => layouts)
  return { studio, room, sent }
}

it("lays a webinar host's choices over everybody's stage, also how a shared screen stands there", async () => {
  const { studio, sent } = host('webinar')
  await selectLayout(studio, 'focus')
  await selectShareLayout(studio, 'content_focus')
  expect(sent()).toEqual([{ layoutId: 'focus' }, { shareLayoutId: 'content_focus' }])
})

it("keeps a meeting host's choices their own until everybody is to see them", async () => {
  const { studio, room, sent } = host('meeting')
  await selectShareLayout(studio, 'content_focus')
  expect(sent()).toEqual([])
  await shareLayout(studio, 'gallery')
  // Stands in for the room's update after the share. While the shared layoutId is null,
  // isChoiceForAll is false for a meeting, and the next choice would not be sent.
  room.patch({ stageLayout: { layoutId: 'gallery', version: 1, setByParticipantId: 'me', setAt: 1 } })
  await selectShareLayout(studio, 'screen_filmstrip')
  await shareLayout(studio, null)
  expect(sent()).toEqual([
    { layoutId: 'gallery', shareLayoutId: 'content_focus' },
    { shareLayoutId: 'screen_filmstrip' },
    { layoutId: null, shareLayoutId: null },
  ])
})

it.each([
  ['webinar', 'gallery'],
  ['meeting', 'focus'],
])('in the next %s, a host who chose "focus" in the session before sees "%s"', async (sessionType, seen) => {
  const { studio, room } = host(sessionType)
  await selectLayout(studio, 'focus')
  // The room still has no shared "focus", as in a new session. For the webinar host,
  // choicesThatCount therefore turns the choice into null; the meeting host keeps it, and
  // peopleLayout returns "focus".
  const { stageLayout: shared, activeLayout } = room.get()
  const { choice } = choicesThatCount(ownViewOf(studio).get(), shared, studio.role.get())
  expect(peopleLayout({ hasScene: false, activeLayout, shared, choice })).toBe(seen)
})
