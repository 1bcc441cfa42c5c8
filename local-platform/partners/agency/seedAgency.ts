/*
 * Creates a sample agency with an owner, a brand, a room, members in different states and their
 * recordings. `seedAgency` runs the steps in order: the owner's account has to exist before the
 * agency, and the agency before its members. The account behind `hostId` must be there already,
 * because the members take over its password hash.
 */
import { DAY_MS } from '@protocol/durations'
import { seedPerson } from '../../accounts/users/seedPerson'
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { seedMember, CLIENT_MEMBERS, setMemberStatus } from '../../workspace/members/clientMembers'
import { NOT_SHARED, RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { storeTicket } from '../../workspace/support/tickets'
import { logAgencyActivity } from './activity'
import { AGENCIES, agencyOf, type StoredAgency } from './agencies'

/** Each with the gigabytes of their recordings, the newest first. */
const MEMBERS = [
  ['Maya Lindqvist', 'active', [14, 11, 9, 6]],
  ['Tomás Ferreira', 'active', [3.5, 2]],
  ['Yuki Tanaka', 'active', [1.2]],
  ['Omar Haddad', 'suspended', []],
  ['Priya Raman', 'paused', []],
] as const

/** Recordings for the usage report. They have no video file. */
function seedRecordings({ records, clock }: Platform, ownerId: string, sizes: readonly number[]) {
  // A member may have no room. Then the recordings carry an empty room id and name.
  const room = records.of(ROOMS).find({ ownerId })
  const media = {
    hasAudio: true,
    width: 1920,
    height: 1080,
    fps: 30,
    videoBitrateKbps: 6000,
    audioBitrateKbps: 128,
  }
  for (const [index, gigabytes] of sizes.entries()) {
    // One new id serves as session, group and file key, so no two recordings share any of them.
    const key = records.nextId()
    // The sizes are listed from newest to oldest, so the names count down. For 14, 11, 9 and 6 GB
    // they run from `Workshop 4` to `Workshop 1`, started 14, 49, 85 and 120 days ago, which
    // spreads them over several months of the history. The size is rounded because 1.2 GB is no
    // whole number of bytes.
    records.of(RECORDINGS).create({
      ownerId,
      name: `Workshop ${sizes.length - index}`,
      roomId: room?.id ?? '',
      roomName: room?.name ?? '',
      sessionId: key,
      sessionGroupId: key,
      sid: key,
      eventId: null,
      folderId: null,
      status: 'completed',
      startedAt: clock.isoIn(-(index * 38 + gigabytes) * DAY_MS),
      file: { ...media, key, size: Math.round(gigabytes * 1024 ** 3), duration: gigabytes * 1400 },
      participants: [],
      share: NOT_SHARED,
      viewCount: 0,
      transcriptStatus: 'disabled',
    })
  }
}

function seedMembers(platform: Platform, agency: StoredAgency, hostId: string) {
  const users = platform.records.of(USERS)
  const { passwordHash } = users.need(hostId)
  for (const [index, [name, status, sizes]] of MEMBERS.entries()) {
    // Matched to `MEMBERS` by position, so a new member needs an entry in both lists. The names
    // can't be used directly, as one has an accent.
    const email = `${['maya', 'tomas', 'yuki', 'omar', 'priya'][index]}@northlight.example.com`
    const member = seedMember(platform, agency.ownerId, { name, email })
    // `paused` belongs to the user account and `suspended` to the membership, the two places from
    // which the member list takes its status.
    const user = users.update(member.userId, {
      passwordHash,
      ...(status === 'paused' && { staffBlock: status }),
    })
    if (status === 'suspended') setMemberStatus(platform, member, status)
    seedRecordings(platform, user.id, sizes)
    logAgencyActivity(platform, agency, {
      type: 'member',
      actionLabel: 'Member added',
      actorName: 'Alma Berg',
      targetName: name,
      summary: `${name}, ${email}`,
    })
    // Only the first member writes a ticket. Whatever is added below this line runs for that
    // member alone.
    if (index > 0) continue
    const description = 'We are close to our storage mark. Can older workshops be archived?'
    storeTicket(platform, user, { category: 'account', subject: 'More room for recordings', description })
  }
}

function adoptClinic({ records }: Platform, { ownerId }: StoredAgency) {
  const clinic = records.of(USERS).find({ email: 'klara@example.com' })
  // Does nothing if the clinic's account wasn't created before.
  if (!clinic) return
  // The link has two sides: `clientId` on the account, and the member record below, by which the
  // agency's lists find the account.
  const { id: userId, name, email } = records.of(USERS).update(clinic.id, { clientId: ownerId })
  records.of(CLIENT_MEMBERS).create({
    ownerId,
    userId,
    name,
    email,
    phone: '',
    notes: '',
    status: 'active',
    roomName: '',
    invitedAt: null,
  })
}

/** An agency with a live domain and members of every kind, a clinic among them. */
export function seedAgency(platform: Platform, hostId: string) {
  const { records } = platform
  const { id: ownerId } = seedPerson(platform, hostId)('Alma Berg', {
    ownsWorkspace: true,
    whitelabelEnabled: true,
  })
  const agency = agencyOf(platform, ownerId)
  // The seeded recordings add up to 46.7 GB, which is 47 percent of this limit.
  records.of(AGENCIES).update(agency.id, {
    name: 'Northlight Live',
    supportEmail: 'help@northlight.example.com',
    colors: { primary: '#0f766e', accent: '#16a34a', sidebarBg: '#06201f' },
    fontFamily: 'Sora',
    domain: 'brand.example.com',
    domainVerified: true,
    sslActive: true,
    storageLimitGb: 100,
  })
  // Belongs to the agency's owner, so it shows as a room without an assigned member.
  records.of(ROOMS).create({ ownerId, name: 'Northlight Demo', roomPermalink: 'northlight-demo' })
  seedMembers(platform, agency, hostId)
  adoptClinic(platform, agency)
}
