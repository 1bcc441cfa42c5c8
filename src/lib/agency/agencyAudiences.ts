import type { AgencyAudience, AgencyMember } from '@protocol/partners/agency'
import { text } from '../language/text'

const SEGMENTS = {
  all: text('All Members'),
  active: text('Active Members'),
  suspended: text('Suspended Members'),
}

const ONE_MEMBER = 'member:'

/** The segment of one member who is written to alone. */
export const segmentOf = (memberId: string) => ONE_MEMBER + memberId

/** Who gets a message to a segment. The agency's owner is in none, nor is who has no account yet. */
export const membersIn = (members: readonly AgencyMember[], segment: string) =>
  members
    .filter(({ isOwner, status }) => !isOwner && status !== 'invited')
    .filter(({ id, status }) => ['all', status, segmentOf(id)].includes(segment))

/** The segments that an agency can write to, and before them the member from whose row somebody came to write. */
export function audiencesOf(members: readonly AgencyMember[] = [], memberId = ''): AgencyAudience[] {
  const one = members.find(({ id, isOwner }) => id === memberId && !isOwner)
  return [...(one ? [[segmentOf(one.id), one.name] as const] : []), ...Object.entries(SEGMENTS)].map(
    ([key, label]) => ({ key, label, recipientCount: membersIn(members, key).length }),
  )
}

/** The member whom a segment is, if it is one alone. */
export const memberIdOf = (segment: string): string =>
  segment.startsWith(ONE_MEMBER) ? segment.slice(ONE_MEMBER.length) : ''
