import { idText } from '@protocol/fields'
import type { Translate } from '@/lib/language/translate'

/** The order in which roles are listed, lowest first. The owner has no rank: there is only one. */
export const ROLE_RANK: Readonly<Record<string, number>> = { admin: 0, presenter: 1, attendee: 2, viewer: 3 }

/** A role's label in the interface language; "role|Admin" lets a language word the role apart from the plain word. */
export function translateRoleLabel(t: Translate, role: string): string {
  const key = `role|${role}`
  const label = t(key)
  return label === key ? t(role) : label
}

const ID_FIELDS = [
  'participantId',
  'ownerParticipantId',
  'meetingParticipantId',
  'id',
  'rawUid',
  'agoraUid',
  'uid',
]

/** The id by which to name a person to the room, whichever kind of record stands for them. */
export const participantPrimaryId = (participant: object | null | undefined): string | null =>
  idText(ID_FIELDS.map((field): unknown => Reflect.get(participant ?? {}, field)).find(Boolean)) || null
