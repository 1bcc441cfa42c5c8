/*
 * Fills the library of the seeded host with recordings that differ in folder, event, link and
 * state, while video, people and words are the same for all. Folders and events are looked up or
 * created first, because the rows refer to their ids. Each row then goes through `addRecording`,
 * which finds its room and leaves the writing to `addFinishedRecording`.
 */
import { readFile } from 'node:fs/promises'
import { HOUR_MS } from '@protocol/durations'
import { sessionsIn } from '../../../events/eventRecords'
import type { Platform, Seed } from '../../../platform'
import { ROOMS } from '../../rooms/roomRecord'
import { NOT_SHARED, type Recording, RECORDING_FOLDERS } from '../recordingRecords'
import { addFinishedRecording } from './addFinishedRecording'
import { SAMPLE_CHAT, SAMPLE_FACTS, SAMPLE_LINES, SAMPLE_VIDEO } from './sampleMeeting'

/**
 * Includes everybody who speaks or writes in the sample meeting, so no line belongs to somebody
 * who wasn't there.
 */
const PEOPLE = ['Hana Sato', 'Marco Rossi', 'Priya Nair', 'Tom Weber']

/**
 * `hoursAgo` counts back from the platform's clock, and `more` overrides the defaults of a
 * finished recording.
 */
type Row = [name: string, roomName: string, hoursAgo: number, more?: Partial<Recording>]

/** For checks: recordings in every state and with every kind of link. All playable ones show the sample meeting. */
export async function seedRecordings(platform: Platform, { hostId: ownerId, isForChecks }: Seed) {
  if (!isForChecks) return
  const { records, clock } = platform
  const folder = (name: string, color: string) =>
    records.of(RECORDING_FOLDERS).create({ name, color, ownerId }).id
  // Finds an event of this host by its exact title. If there is none, the recording simply belongs
  // to no event.
  const event = (title: string) =>
    sessionsIn(platform)
      .list({ ownerId })
      .find((one) => one.title === title)?.id ?? null
  const [launch, webinars] = [folder('Spring launch', '#8B5CF6'), folder('Webinars', '#06B6D4')]
  // No row uses this folder, so the library also has an empty one.
  folder('Customer calls', '#F59E0B')
  const open = { ...NOT_SHARED, isPublic: true }
  // Still public, but its date passed 48 hours ago, so the link is closed by its date and not by
  // the switch.
  const expired = { ...open, expiresAt: clock.isoIn(-48 * HOUR_MS) }
  // Shared by two rows an hour apart, which makes them parts of one session.
  const workshop = { sessionGroupId: 'seeded-workshop', sessionId: 'seeded-workshop' }
  // A row with a status of its own gets no video. The failed one also disables its transcript, or
  // it would still receive the sample's words.
  const rows: Row[] = [
    ['Spring launch review', 'Team Standup', 3, { folderId: launch }],
    [
      'Open house',
      'show',
      24,
      { folderId: webinars, eventId: event('Open house'), share: open, shareToken: 'open-house' },
    ],
    ['Studio basics', 'show', 25, { folderId: webinars, eventId: event('Studio basics') }],
    ['Pricing workshop', 'Design Workshop', 51, { ...workshop, folderId: launch }],
    ['Pricing workshop, after the break', 'Design Workshop', 50, { ...workshop, folderId: launch }],
    [
      'Demo for Northwind',
      'Sales Demos',
      75,
      { share: { ...open, requiresAuth: true }, transcriptStatus: 'disabled' },
    ],
    [
      'Episode 24',
      'The Lumen Podcast',
      170,
      { share: expired, partialReason: 'The server stopped during this recording, so its end is missing.' },
    ],
    ['Friday Live', 'Friday Live', 200, { status: 'failed', transcriptStatus: 'disabled' }],
  ]
  // Read once, and the same bytes are saved anew for each playable row.
  const video = await readFile(SAMPLE_VIDEO)
  for (const row of rows) await addRecording(platform, ownerId, video, row)
}

function addRecording(platform: Platform, ownerId: string, bytes: Buffer, row: Row) {
  const { records, clock } = platform
  const [name, roomName, hoursAgo, more] = row
  // Rooms are matched by name among the owner's own. An unknown name doesn't stop the seeding; the
  // recording is then left without a room.
  const room = records
    .of(ROOMS)
    .list({ ownerId })
    .find((one) => one.name === roomName)
  return addFinishedRecording(platform, {
    ownerId,
    name,
    roomId: room?.id ?? '',
    startMs: clock.now() - hoursAgo * HOUR_MS,
    video: { name: 'recording.webm', bytes, facts: SAMPLE_FACTS },
    people: PEOPLE,
    lines: SAMPLE_LINES,
    chat: SAMPLE_CHAT,
    more,
  })
}
