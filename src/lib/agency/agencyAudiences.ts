import type { AgencyAudience, AgencyMember } from '@protocol/partners/agency'
import { text } from '../language/text'

const SEGMENTS = {
  all: text('All Members'),
  active: text('Active Members'),
  suspended: text('Suspended Members'),
}

/** Who gets a message to a segment. The agency's owner is in none, nor is who has no account yet. */
export const membersIn = (members: readonly AgencyMember[], segment: string) =>
  members.filter(
    ({ isOwner, status }) => !isOwner && (segment === 'all' ? status !== 'invited' : status === segment),
  )

/** The segments that an agency can write to. */
export const audiencesOf = (members: readonly AgencyMember[] = []): AgencyAudience[] =>
  Object.entries(SEGMENTS).map(([key, label]) => ({
    key,
    label,
    recipientCount: membersIn(members, key).length,
  }))
