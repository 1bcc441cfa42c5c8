/*
 * Reads a raw send form into a `SendSetup`, and decides separately whether such a form can go out.
 * Reading limits shapes and lengths but fills most gaps with defaults, so a half-finished form can
 * be saved as a draft. Completeness is judged at sending time, when the template's signer roles
 * are known.
 */
import { CONTRACT_MAX_ROLES, isAttachmentId, isMailboxAddress, isRoomId } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  CONTRACT_MAX_ATTACHMENTS,
  CONTRACT_MAX_BATCH,
  CONTRACT_MAX_OBSERVERS,
  type SendSettings,
  type SendSetup,
  type SignerBinding,
} from '@protocol/contracts/sending'
import { recordOf } from '@protocol/fields'
import { normalizeEmail } from '../../ground/http/fields'
import { DEFAULT_SUBJECT } from '../copies/copyMails'

/**
 * A missing text becomes the fallback instead of a refusal, so a contact without a name can be
 * saved; `isReachable` stops it later.
 */
const text = (longest: number, fallback = '') => read.absentAs(fallback, read.anyText(longest))
const CONTACT = { name: text(200), email: text(254) }
const liveId = read.passing(isRoomId)

/**
 * Looks at `source` first, because it decides which shape the whole value must match.
 */
function binding(value: unknown): SignerBinding {
  const { source } = recordOf(value)
  if (source === 'member') return read.shape({ source: read.exactly(source), userId: read.recordId })(value)
  if (source === 'attendee')
    return read.shape({
      source: read.exactly(source),
      roomId: liveId,
      sessionId: liveId,
      participantId: liveId,
    })(value)
  // Any other source ends here as well, and is refused unless it is exactly `external`.
  return read.shape({ source: read.exactly('external'), ...CONTACT })(value)
}

/**
 * No part is required, so a row that was just begun can be read too.
 */
const PERSON = read.shape({ id: text(64), roleId: text(100), ...CONTACT, binding: read.optional(binding) })

/** A send form as it stands, finished or not. What it leaves out is as in a new form. */
export const SETUP: read.Reader<SendSetup> = read.shape({
  step: read.absentAs(1, read.wholeNumber(1, 4)),
  templateId: read.recordId,
  templateRevision: read.revisionNumber,
  roleId: text(100),
  people: read.absentAs([], read.list(PERSON, { most: CONTRACT_MAX_BATCH, unique: 'id' })),
  newPerson: read.absentAs({}, PERSON),
  copyType: read.absentAs('separate', read.choice(['separate', 'shared'])),
  shared: read.absentAs({}, read.table(read.roleId, read.shape(CONTACT), CONTRACT_MAX_ROLES)),
  sequential: read.absentAs(false, read.flag),
  expiry: read.absentAs(null, read.expiry),
  fromName: text(200),
  fromEmail: text(254),
  subject: text(500, DEFAULT_SUBJECT),
  message: text(10_000),
  notifyHost: read.absentAs(true, read.flag),
  teamAssignments: read.absentAs(
    {},
    read.table(read.roleId, read.orNull(read.anyText(24)), CONTRACT_MAX_ROLES),
  ),
  redirect: read.absentAs(false, read.flag),
  url: text(2048),
  target: read.absentAs('same', read.choice(['same', 'new'])),
  files: read.absentAs(
    [],
    read.list(
      read.shape({ id: read.passing(isAttachmentId), name: read.filledText(105), size: read.wholeNumber(1) }),
      {
        most: CONTRACT_MAX_ATTACHMENTS,
      },
    ),
  ),
  observers: read.absentAs([], read.list(read.shape(CONTACT), { most: CONTRACT_MAX_OBSERVERS })),
  observerDraft: read.absentAs({}, read.shape(CONTACT)),
})

/**
 * Trims for the check alone. The form keeps its spaces, so code that uses these values has to trim
 * them again.
 */
const isReachable = ({ name, email }: { name: string; email: string }) =>
  name.trim() !== '' && isMailboxAddress(email.trim())

/** Whether a form is complete, and names nobody twice. `otherRoleIds` are the roles that `shared` must fill. */
export function isReadyToSend(settings: SendSettings, otherRoleIds: readonly string[]): boolean {
  const { people, shared, observers, subject, redirect, url } = settings
  // `hasOwn` keeps a role id such as `constructor` from finding an inherited property. A role
  // without an entry gets an empty contact, which then fails `isReachable`.
  const others = otherRoleIds.map(
    (roleId) => (Object.hasOwn(shared, roleId) && shared[roleId]) || { name: '', email: '' },
  )
  // Addresses must differ among `people` alone; an observer or the holder of another role may
  // repeat one. The URL matters only with `redirect` on.
  return (
    people.length > 0 &&
    [...people, ...others, ...observers].every(isReachable) &&
    read.areDistinct(people.map(({ email }) => normalizeEmail(email))) &&
    subject.trim() !== '' &&
    (!redirect || (url.startsWith('https://') && URL.canParse(url)))
  )
}
