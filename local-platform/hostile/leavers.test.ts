/*
 * Tests that somebody who is removed from a workspace or a webinar can't hear, read or change
 * anything of it afterwards. Each test gathers what the person can reach and opens their pages
 * first, then removes them as the host, and hands all of it to `findKept`. The order matters,
 * since only things obtained before the removal can show whether they outlast it.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS } from '../accounts/users/users'
import { readMessages } from '../testMailbox'
import {
  findKept,
  gatherEverything,
  holdWebinar,
  listChanging,
  listTelling,
  meet,
  openPages,
  recordsOf,
  START,
  test,
} from './loseRights'

/** Records that go on naming somebody who has left, and why that gives them nothing. */
const MAY_NAME: Record<string, string> = {
  'agency-activity': 'who has changed what',
  'api-key': 'asks at each use whether its maker still belongs here',
  'contract-copy': 'who has sent or signed it; mails ask who belongs here',
  'contract-template': 'a new contract names only colleagues',
  'entity:co-host': 'who has co-hosted what',
  'entity:scheduled-meeting': 'who has planned it',
  'entity:webinar-registration': 'a seat like that of anybody who registers',
  'oxa-recap-reader': 'whoever was in a meeting reads what Oxa has noted there, as its guests do',
  'oxa-session': 'who was there',
  'reward-presence': 'who was there',
  room: 'who has made it',
  'saved-session': 'who was there',
  'streaming-destination': 'its channel stays in the owner’s list',
  'team-member': 'that they have left',
  webhook: 'the workspace’s own, until its owner deletes it',
}

it.each([
  ['an admin', 'host@example.com', 'ada@example.com', 'demo'],
  ['a clinic’s doctor', 'klara@example.com', 'dorian@example.com', 'riverside'],
])('%s who has left keeps nothing of the workspace', { timeout: 600_000 }, async (_, owner, email, room) => {
  const { platform } = test
  const members = platform.records.of(TEAM_MEMBERS)
  const { id: memberId } = members.find({ email })!
  // Given the widest rights before anything is gathered, so that the search covers what an admin
  // of all rooms can reach.
  members.update(memberId, { role: 'admin', allRooms: true })
  const meeting = await meet(owner, email, room)
  const { host, leaver } = meeting
  const gathered = await gatherEverything(meeting)
  const pages = await openPages(meeting)
  const mailsBefore = (await readMessages(platform, email)).length

  await host.ask('DELETE', `/team/members/${memberId}`)
  const naming = recordsOf(host.id).filter(({ body }) => body.includes(email) || body.includes(leaver.id))
  // A kind of record that names the leaver fails here until `MAY_NAME` has a reason for it.
  expect(naming.map(({ kind }) => kind).filter((kind) => !MAY_NAME[kind])).toEqual([])
  const { heard, mails, read } = await findKept(meeting, pages, gathered)
  // Cuts the older mails off the end of the list: with 3 before and 5 now, the first 2 remain. The
  // set ignores their order and number.
  expect(new Set(mails.slice(0, -mailsBefore))).toEqual(new Set(['Cancelled: Board', 'Cancelled: Show']))
  expect({ heard, read }).toEqual({ heard: [], read: [] })
  expect(await listChanging(meeting, leaver.token)).toEqual([])

  // The same walks, made for the host, must find plenty; otherwise the empty lists above would
  // prove nothing.
  expect((await listTelling(meeting, host)).length, 'the walk finds what there is').toBeGreaterThan(20)
  expect((await listChanging(meeting, host.token)).length, 'and changes it').toBeGreaterThan(20)
})

it('a co-host from outside keeps nothing after the host has removed them', { timeout: 600_000 }, async () => {
  const meeting = await meet('host@example.com', 'other@example.com', 'demo')
  const { host, leaver, roomId } = meeting
  const { email, id: targetUserId } = leaver
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: START }
  // The same person is named in three roles, and is invited as a co-host of the room as well.
  const people = { co_host_emails: [email], presenter_emails: [email], invitees: [{ email }] }
  const show = await host.ask('POST', '/entities/scheduled-meeting', { ...plan, ...people })
  await host.ask('POST', `/rooms/${roomId}/cohost-invites`, { email })
  const held = await holdWebinar(meeting)
  const pages = await openPages(meeting)

  // The demotion concerns the room; the two sessions name the person themselves, so their lists
  // are emptied separately.
  await host.ask('POST', '/meeting/update-cohost', { action: 'demote', meetingId: roomId, targetUserId })
  const nobody = { co_host_emails: [], presenter_emails: [], invitees: [] }
  for (const { id } of [show, held]) await host.ask('PUT', `/entities/scheduled-meeting/${id}`, nobody)
  // Counted after the removal, unlike in the test above, so any mail that is left over came later,
  // and none may.
  const mailsBefore = (await readMessages(test.platform, email)).length
  const { heard, mails, read } = await findKept(meeting, pages, { sessions: [show], held })
  expect({ heard, read, mails: mails.slice(0, -mailsBefore) }).toEqual({ heard: [], read: [], mails: [] })
})
