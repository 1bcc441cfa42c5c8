/*
 * Runs one scenario for several ways of losing rights. An admin gathers what they can, loses it
 * through one entry of `LOSSES`, and may then hear, read and change no more than a colleague who
 * has just the remaining rights. If an entry returns no token, nothing remains, and a visitor
 * without a sign-in is the measure. The rights must be raised before anything is gathered, and
 * pages opened and mails counted before the loss.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../accounts/users/users'
import { PASSWORD } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { findKept, gatherEverything, listChanging, type Meeting, meet, openPages, test } from './loseRights'

const LOBBY = 'lobby'

/**
 * Mails that a former colleague may still get: the host invites or uninvites them, or somebody has
 * signed what they had sent.
 */
const MAILED_TO_COLLEAGUES =
  /^(Updated invitation|New time|Cancelled): |^Signed: |^Client signed |^Your account is being deleted$/

/**
 * Spread into `meet`, so the order has to be that of its parameters.
 */
type Where = [owner: string, leaver: string, room: string]
const OFFICE: Where = ['host@example.com', 'ada@example.com', 'demo']
const CLINIC: Where = ['klara@example.com', 'dorian@example.com', 'riverside']

/**
 * Ways to lose rights without leaving the team. The functions return the token of a colleague who
 * never had more than the remaining rights, if any are left.
 */
const LOSSES: [
  who: string,
  where: Where,
  lose: (meeting: Meeting, memberId: string) => Promise<string | void>,
][] = [
  [
    'an admin who became a co-host of the room, and then of another one,',
    OFFICE,
    async ({ host, roomId: lostId }, memberId) => {
      const members = test.platform.records.of(TEAM_MEMBERS)
      const { id: roomId } = test.platform.records.of(ROOMS).find({ name: LOBBY, ownerId: host.id })!
      const place = { role: 'cohost' as const, roomIds: [roomId] }
      // This account gets exactly the rights that the leaver will end up with, and so shows what
      // may remain.
      members.update(members.find({ email: 'cole@example.com' })!.id, { ...place, allRooms: false })
      // The role stays the same in both requests and just the room changes, so access to the first
      // room has to end with the second request.
      for (const roomIds of [[lostId], place.roomIds])
        await host.ask('PATCH', `/team/members/${memberId}`, { ...place, roomIds })
      return test.platform.signIn('cole@example.com')
    },
  ],
  [
    'an admin of a clinic who is no doctor there any more',
    CLINIC,
    async ({ host }, memberId) => {
      const members = test.platform.records.of(TEAM_MEMBERS)
      const silvia = members.find({ email: 'silvia@example.com' })!
      // Makes the colleague an admin without a telehealth role, which is what the request below
      // leaves to the leaver.
      members.update(silvia.id, { role: 'admin', allRooms: true, telehealthRole: undefined })
      await host.ask('PUT', `/team/members/${memberId}/telehealth-role`, { telehealthRole: 'none' })
      return test.platform.signIn('silvia@example.com')
    },
  ],
  [
    'an admin whose account staff have paused',
    OFFICE,
    async ({ leaver }) => {
      // Nothing is returned here, so the test expects the leaver's own token to be refused with
      // 401.
      const token = await test.platform.signIn('stella@example.com')
      const path = `/api/admin/platform/users/${leaver.id}/access`
      expect((await test.platform.call('POST', path, { token, body: { mode: 'pause' } })).status).toBe(200)
    },
  ],
  [
    'an admin who has deleted their account',
    OFFICE,
    async ({ leaver }) => {
      await leaver.ask('POST', '/auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' })
      await test.moveClock(6_000)
      // The account is not expected to be gone at once, so its record is polled after the clock
      // has moved.
      const isThere = () => test.platform.records.of(USERS).get(leaver.id) !== null
      await expect.poll(isThere, { timeout: 20_000 }).toBe(false)
    },
  ],
]

it.each(LOSSES)('%s keeps nothing of what they had', { timeout: 600_000 }, async (_, where, lose) => {
  const { platform } = test
  const members = platform.records.of(TEAM_MEMBERS)
  const [, email] = where
  const { id: memberId } = members.find({ email })!
  // Each case starts with full rights, whatever the membership was before.
  members.update(memberId, { role: 'admin', allRooms: true })
  const meeting = await meet(...where)
  const gathered = await gatherEverything(meeting)
  const pages = await openPages(meeting)
  const mailsBefore = (await readMessages(platform, email)).length

  const token = (await lose(meeting, memberId)) ?? undefined
  const { heard, mails, read } = await findKept(meeting, pages, gathered, { token })
  expect({ heard, read }).toEqual({ heard: [], read: [] })
  // Takes the newest mails to come first: with five now and three before, `slice(0, -3)` leaves
  // the two new ones. There must have been at least one before, since `slice(0, -0)` is empty.
  expect(mails.slice(0, -mailsBefore).filter((subject) => !MAILED_TO_COLLEAGUES.test(subject ?? ''))).toEqual(
    [],
  )
  const profile = await platform.call('GET', '/api/auth/profile', { token: meeting.leaver.token })
  expect(profile.status).toBe(token ? 200 : 401)
  if (!token) return
  // The colleague goes first and writes another text. If both wrote the same, the leaver's change
  // would leave the records as they are and go unnoticed.
  const common = await listChanging(meeting, token, 'Taken, too')
  const changing = await listChanging(meeting, meeting.leaver.token)
  expect(changing.filter((route) => !common.includes(route))).toEqual([])
})
