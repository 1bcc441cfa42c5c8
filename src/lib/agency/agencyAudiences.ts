import type { AgencyAudience, AgencyMember } from '@protocol/partners/agency'
import { text } from '../language/text'

const SEGMENTS = {
  all: text('All Members'),
  active: text('Active Members'),
  suspended: text('Suspended Members'),
}

const ONE_MEMBER = 'member:'

/** The segment that holds only this member. */
export const segmentOf = (memberId: string) => ONE_MEMBER + memberId

/** The members who get a message to a segment: never the owner, nor people without an account. */
export const membersIn = (members: readonly AgencyMember[], segment: string) =>
  members
    .filter(({ isOwner, status }) => !isOwner && status !== 'invited')
    .filter(({ id, status }) => ['all', status, segmentOf(id)].includes(segment))

/** The segments that an agency can write to, beginning with the member `memberId`, if given. */
export function audiencesOf(members: readonly AgencyMember[] = [], memberId = ''): AgencyAudience[] {
  const one = members.find(({ id, isOwner }) => id === memberId && !isOwner)
  return [...(one ? [[segmentOf(one.id), one.name] as const] : []), ...Object.entries(SEGMENTS)].map(
    ([key, label]) => ({ key, label, recipientCount: membersIn(members, key).length }),
  )
}

/** The id of the only member in a segment; empty for a segment of several. */
export const memberIdOf = (segment: string): string =>
  segment.startsWith(ONE_MEMBER) ? segment.slice(ONE_MEMBER.length) : ''
