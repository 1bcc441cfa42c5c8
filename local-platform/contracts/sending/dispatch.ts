import { isContractExpired } from '@protocol/contracts/expiry'
import { pickFields } from '@protocol/contracts/readers'
import type { ContractExpiry, ContractTemplateRole, SavedContractTemplate } from '@protocol/contracts/records'
import { recordOf, textOf } from '@protocol/fields'
import { findColleague } from '../../accounts/users/colleagues'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { senderName } from '../../accounts/users/senderName'
import type { User } from '../../accounts/users/users'
import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { companyOf } from '../../workspace/account/workspaces'
import { findBrandKit } from '../../workspace/brand-kits/roomBranding'
import { entityKind } from '../../workspace/entities/entityRules'
import {
  announceCopy,
  changeCopy,
  inviteInTime,
  inviteParties,
  logCopyActivity,
  needsInvitation,
} from '../copies/changeCopy'
import { hasSigned, haveSignersSigned, partiesInTurn } from '../copies/copyLife'
import { DEFAULT_SUBJECT } from '../copies/copyMails'
import { COPIES, type Copy, type Party, type Sender, type StoredCopy } from '../copies/copyRecord'
import { isSoundContract } from '../library/readTemplate'
import { refuseUnless } from '../refusals'

/** What all copies of one send or launch have in common. It is plain data: a launch keeps it for late arrivals. */
export type Dispatch = Omit<Copy, 'creationKey'>

export interface DispatchWishes extends Partial<
  Pick<Copy, 'participantRoleId' | 'roomId' | 'sessionId' | 'sourceName' | 'observers' | 'redirect'>
> {
  ownerId: string
  groupId: string
  user: Stored<User>
  template: SavedContractTemplate
  expiresAt: ContractExpiry
  /** By team role id: another member than the template names, or null to leave the role out. */
  teamAssignments?: Record<string, string | null>
  sequential?: boolean
  fromName?: string
  mail?: Partial<Copy['mail']>
}

/** A person who takes a signer role of a copy. */
export type Casting = Pick<Party, 'roleId' | 'name' | 'email'> &
  Partial<Pick<Party, 'isEmailEditable' | 'participantId' | 'knownEmail'>>

const PRODUCT_COLOR = '#6a1fbf'

function senderOf(platform: Platform, { ownerId, user, fromName }: DispatchWishes): Sender {
  const { records } = platform
  // The signing page takes the color of the workspace's default brand kit, or of its first where none is the default.
  const kit = findBrandKit(platform, ownerId, null) ?? records.of(entityKind('brand-kit')).find({ ownerId })
  const color = textOf(recordOf(kit?.colors).primary)
  return {
    userId: user.id,
    name: senderName(user, fromName).slice(0, 120),
    email: user.email,
    company: companyOf(platform, ownerId).slice(0, 120),
    brandColor: /^#[0-9a-f]{6}$/i.test(color) ? color : PRODUCT_COLOR,
  }
}

/** Who signs a role of the template. A signer role waits for its person; a team role may be left out. */
function partiesOf(platform: Platform, role: ContractTemplateRole, wishes: DispatchWishes): Party[] {
  const { roleId, name, email, kind, color } = role
  const party = { roleId, roleName: name, kind, color }
  if (kind === 'signer') return [{ ...party, name, email: email || null, isEmailEditable: true }]
  const { ownerId, user, teamAssignments = {} } = wishes
  const memberId = Object.hasOwn(teamAssignments, roleId) ? teamAssignments[roleId] : role.memberUserId
  if (kind === 'team' && memberId === null) return []
  const signer = kind === 'host' ? user : findColleague(platform, ownerId, memberId ?? '')
  refuseUnless(signer, 'team_role_unassigned')
  const userName = (signer.name.trim() || signer.email).slice(0, 200)
  return [{ ...party, name: userName, email: signer.email, isEmailEditable: false, userId: signer.id }]
}

/** Settles who signs for the host's side and what every copy holds. Nothing is stored yet. */
export function prepareDispatch(platform: Platform, wishes: DispatchWishes): Dispatch {
  const { template, expiresAt, sequential = template.settings.sequential } = wishes
  const { document, fieldMetadata } = template
  // Mails and signatures name the sender's address.
  refuseUnless(hasProvedAddress(wishes.user), 'sender_address_unproved')
  refuseUnless(!isContractExpired(expiresAt, platform.clock.now()), 'invalid_expiry')
  refuseUnless(isSoundContract(template, 'template'), 'invalid_template')
  const parties = template.recipients.flatMap((role) => partiesOf(platform, role, wishes))
  const hasOtherRole = (party: Party) =>
    parties.some((other) => other !== party && other.userId === party.userId)
  refuseUnless(!parties.some((party) => party.kind === 'team' && hasOtherRole(party)), 'team_role_unassigned')
  return {
    ...pickFields(wishes, [
      'ownerId',
      'groupId',
      'participantRoleId',
      'roomId',
      'sessionId',
      'sourceName',
      'redirect',
    ]),
    templateId: template.templateId,
    title: template.name,
    sender: senderOf(platform, wishes),
    mail: { subject: DEFAULT_SUBJECT, message: '', notifyHost: true, files: [], ...wishes.mail },
    observers: wishes.observers ?? [],
    document: {
      fileId: document.documentId,
      sha256: document.sha256,
      pages: document.pages,
      sourcePages: document.pages.length,
    },
    parties,
    fields: template.fields.map((field) => {
      const placeholder = field.type === 'text' && fieldMetadata[field.id]?.placeholder
      return placeholder ? { ...field, placeholder } : field
    }),
    fieldMetadata,
    settings: { ...template.settings, sequential },
    expiresAt,
    ...UNTOUCHED,
  }
}

const UNTOUCHED = {
  revision: 1,
  amendments: '',
  signatures: [],
  proposals: [],
  linkGeneration: 1,
  linkRequestedAt: null,
  artifact: { status: 'none' },
  isDeleted: false,
} satisfies Partial<Copy>

export const findCopyOf = ({ records }: Platform, { groupId }: Pick<Copy, 'groupId'>, creationKey: string) =>
  records.of(COPIES).find({ groupId, creationKey })

/** The copy that a dispatch makes for these people. A signer role that nobody takes is left out with its fields. */
export function castCopy(dispatch: Dispatch, creationKey: string, castings: readonly Casting[]): Copy {
  const parties = dispatch.parties.flatMap((party) => {
    if (party.kind !== 'signer') return [party]
    const casting = castings.find(({ roleId }) => roleId === party.roleId)
    return casting
      ? [{ ...party, ...casting, name: casting.name.trim().slice(0, 200) || party.roleName }]
      : []
  })
  const fields = dispatch.fields.filter((field) => parties.some(({ roleId }) => roleId === field.roleId))
  return { ...dispatch, creationKey, parties, fields }
}

/** Copies that were just sent, or whose meeting is over, and whose invitations are still to be mailed. */
interface Invitations {
  copyIds: readonly string[]
  isAfterMeeting?: boolean
}
const INVITATIONS = dueKind<Invitations & { isLaterRound?: boolean }>('contract-invitations')
/** As many as are written without making others wait. */
const MAILS_IN_A_ROUND = 20

/**
 * Who could sign when the copy was sent, and hasn't been invited. A later change of the copy sends
 * its own invitations.
 */
function firstInvited(platform: Platform, copy: StoredCopy): Party[] {
  if (copy.linkGeneration !== UNTOUCHED.linkGeneration) return []
  return partiesInTurn({ ...copy, signatures: [] }).filter(
    (party) => party.email && !hasSigned(copy, party.roleId) && needsInvitation(platform, copy, party),
  )
}

/**
 * After a meeting, a guest who hasn't signed and has left no address gets the one by which the room
 * knew them.
 */
function withKnownEmail(platform: Platform, copy: StoredCopy): StoredCopy {
  const { revision, parties, expiresAt } = copy
  const guest = parties.find(
    ({ roleId, email, knownEmail }) => knownEmail && !email && !hasSigned(copy, roleId),
  )
  if (!guest?.knownEmail || isContractExpired(expiresAt, platform.clock.now())) return copy
  const { roleId, knownEmail: email } = guest
  // `isOwn`, because the invitations of the meeting follow anyway.
  return changeCopy(platform, copy.id, { type: 'addEmail', revision, roleId, email, isOwn: true })
}

/**
 * After a meeting, in which nobody was mailed: signers who have left an address, and on the host's side
 * those who are the last to sign, or whom the signers have to wait for.
 */
function leftBehind({ clock }: Platform, copy: StoredCopy): Party[] {
  if (isContractExpired(copy.expiresAt, clock.now())) return []
  const isHostAwaited = copy.settings.sequential || haveSignersSigned(copy)
  return partiesInTurn(copy).filter(({ kind, email }) => email && (kind === 'signer' || isHostAwaited))
}

function inviteSome(platform: Platform, { copyIds, isAfterMeeting }: Invitations): Invitations | null {
  const listInvited = isAfterMeeting ? leftBehind : firstInvited
  let mails = 0
  for (const [index, copyId] of copyIds.entries()) {
    if (mails >= MAILS_IN_A_ROUND) return { copyIds: copyIds.slice(index), isAfterMeeting }
    const stored = platform.records.of(COPIES).get(copyId)
    if (!stored || stored.isDeleted) continue
    const copy = isAfterMeeting ? withKnownEmail(platform, stored) : stored
    const invited = listInvited(platform, copy)
    // Guests have typed any address in the meeting. What somebody sends was counted before.
    if (isAfterMeeting) inviteInTime(platform, copy, invited, { isSigner: true })
    else inviteParties(platform, copy, invited)
    mails += invited.length
  }
  return null
}

/** The first are invited at once, the others round by round: 200 copies of twenty roles are 4,000 mails. */
export function inviteSigners(platform: Platform) {
  const { due, events, records } = platform
  handleInRounds(due, INVITATIONS, (invitations) => inviteSome(platform, invitations))
  events.on('room.ended', ({ data }) => {
    const session = { sessionId: textOf(data.sessionId), roomId: textOf(data.channel), isDeleted: false }
    const copyIds = records
      .of(COPIES)
      .list(session)
      .map(({ id }) => id)
    if (copyIds.length > 0) due.add(INVITATIONS, { copyIds, isAfterMeeting: true })
  })
}

/** Sends copies, each unless its group has one under that key already: stores and logs them, and invites who can sign now. */
export function sendCopies(platform: Platform, copies: readonly Copy[]): StoredCopy[] {
  const { records, due } = platform
  return records.transaction(() => {
    const lacking: StoredCopy[] = []
    const sent = copies.map((copy) => {
      const known = findCopyOf(platform, copy, copy.creationKey)
      if (known) return known
      const stored = records.of(COPIES).create(copy)
      logCopyActivity(platform, stored, 'sent', copy.sender.name)
      announceCopy(platform, stored)
      lacking.push(stored)
      return stored
    })
    const copyIds = lacking.filter((copy) => firstInvited(platform, copy).length > 0).map(({ id }) => id)
    if (copyIds.length > 0) due.add(INVITATIONS, { copyIds })
    return sent
  })
}

export const sendCopy = (platform: Platform, copy: Copy): StoredCopy => sendCopies(platform, [copy])[0]!
