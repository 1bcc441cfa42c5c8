/*
 * Fills the store with rooms to begin with. Every seed gets the room "demo"; one for checks also
 * gets rooms with differing session types, protection, texts and past use, all owned by the same
 * host. Two of them are then assigned to colleagues, whose team records have to exist by that
 * time.
 */
import { HOUR_MS } from '@protocol/durations'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { hashPassword } from '../../accounts/users/passwords'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import type { Platform, Seed } from '../../platform'
import { type Room, ROOMS } from './roomRecord'

/** The demo room; for checks also rooms of every kind, some of them assigned to colleagues. */
export async function seedRooms({ records, clock }: Platform, { hostId, isForChecks }: Seed) {
  // Returns the id, which the assignments at the end need. `more` comes last, so it could also
  // replace the address made from the name.
  const add = (name: string, more: Partial<Room> = {}) =>
    records.of(ROOMS).create({ ownerId: hostId, name, roomPermalink: slugifyRoomName(name), ...more }).id
  add('demo')
  if (!isForChecks) return

  // Makes up past use relative to the platform's clock: `used(26, 57, 188)` is a last launch 26
  // hours ago, 57 launches and 188 participants.
  const used = (hoursAgo: number, launchCount: number, participantCount: number) => ({
    lastLaunchedAt: clock.isoIn(-hoursAgo * HOUR_MS),
    launchCount,
    participantCount,
  })
  // Hashed once and shared, so "secret" and "Board Room" open with the same password.
  const protection = { requirePassword: true, passwordHash: await hashPassword('open sesame') }
  add('lobby', { waitingRoomEnabled: true })
  add('secret', protection)
  add('show', { sessionType: 'webinar' })
  const standup = add('Team Standup', {
    description: 'Fifteen minutes, every weekday at nine.',
    ...used(3, 142, 1104),
  })
  const sales = add('Sales Demos', {
    sessionType: 'sales_room',
    waitingRoomEnabled: true,
    ...used(26, 57, 188),
  })
  add('Board Room', {
    ...protection,
    ...used(240, 9, 61),
    description: 'Quarterly reviews with the board.',
    privacyMode: true,
    allowChat: false,
    exitUrlEnabled: true,
    exitUrl: 'https://example.com/thank-you',
    waitingRoomEnabled: true,
    waitingRoomTextEnabled: true,
    waitingRoomTitle: 'The board will be with you shortly',
    waitingRoomMessage: 'Please have your slides ready.',
  })
  add('The Lumen Podcast', {
    sessionType: 'podcast',
    description: 'Conversations with people who build.',
    ...used(50, 24, 58),
  })
  add('Friday Live', { sessionType: 'live_stream', ...used(120, 16, 2310) })
  add('Customer Academy', {
    sessionType: 'webinar',
    description: 'Monthly training for new customers.',
    ...used(400, 7, 864),
  })
  add('Office Hours', { sessionType: 'office_hours', waitingRoomEnabled: true, allowRecording: false })
  add('Design Workshop', { sessionType: 'workshop' })
  add('Summer Campaign', { isActive: false, description: 'Kept for its recordings.', ...used(3000, 4, 37) })

  const members = records.of(TEAM_MEMBERS)
  for (const [email, roomId] of [
    ['cole@example.com', standup],
    ['rosa@example.com', sales],
  ] as const) {
    const member = members.find({ email })
    // Replaces the member's list of rooms instead of adding to it. An address without a team
    // record is passed over.
    if (member) members.update(member.id, { roomIds: [roomId] })
  }
}
