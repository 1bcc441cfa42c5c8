import { pickFields } from '@protocol/contracts/readers'
import { type ActivityKind, writeActivity } from '@/contracts/core/document/activity'
import { delayMail } from '../../accounts/invites/mailLimits'
import type { Caller } from '../../accounts/users/callers'
import { dueKind } from '../../ground/dueWork'
import { containing, type Match } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { isKeptFromVisits } from '../../workspace/rooms/pastMeetings'
import { isOfRunningSession } from '../inRooms'
import { refuseUnless } from '../refusals'
import { applyCopyEvent, type CopyEvent, isCompleted, partiesToInvite } from './copyLife'
import { invite, mailSignedCopy, signedCopyReaders, tellProposer, tellSender } from './copyMails'
import {
  ACTIVITY,
  CLOSED_REVISIONS,
  COPIES,
  FINAL_PDF,
  type Copy,
  type Party,
  REVISION_MEMBERS,
  type StoredCopy,
} from './copyRecord'
import { findLostSigner, whyCannotSignNow } from './lostSigner'

/**
 * A search for the copies that the caller may see. Somebody who signs in a clinic's room may be a
 * patient. So colleagues who are no doctors see only the copies that were mailed, that they have
 * sent, or that they sign.
 */
export function copiesInReach(platform: Platform, caller: Caller): Match<StoredCopy> {
  const ownerId = caller.accountId
  if (!isKeptFromVisits(platform, caller)) return { ownerId }
  const isTheirs = containing(`"userId":"${caller.user.id}"`)
  return { ownerId, anyOf: [{ roomId: null }, { sender: isTheirs }, { parties: isTheirs }] }
}

/** One of those copies; any other does not exist for the caller. */
export function needCopy(platform: Platform, caller: Caller, copyId: string): StoredCopy {
  const copy = platform.records.of(COPIES).find({ id: copyId, ...copiesInReach(platform, caller) })
  refuseUnless(copy, 'copy_not_found')
  refuseUnless(!copy.isDeleted, 'copy_deleted')
  return copy
}

/** Adds a line to the copy's log. */
export function logCopyActivity(
  { records }: Platform,
  { id, ownerId }: StoredCopy,
  kind: ActivityKind,
  value?: string | number,
) {
  records.of(ACTIVITY).create({ ownerId, copyId: id, text: writeActivity(kind, value) })
}

/** Mails the invitations, and logs them. Nobody is asked to sign in vain. */
export function inviteParties(platform: Platform, copy: StoredCopy, parties: readonly Party[]) {
  if (findLostSigner(platform, copy)) return
  for (const party of parties) invite(platform, copy, party)
  if (parties.length > 0)
    logCopyActivity(platform, copy, 'invited', parties.map(({ name }) => name).join(', '))
}

/** A mail that would have come too soon after many others, and the generation of the link in it. */
interface LateInvitation {
  copyId: string
  roleId: string
  linkGeneration: number
}
export const LATE_INVITATION = dueKind<LateInvitation>('contract-late-invitation')

/** Invites those who may be mailed now. The others wait for it: the links that they have may no longer work. */
export function inviteInTime(
  platform: Platform,
  copy: StoredCopy,
  parties: readonly Party[],
  kind: { isSigner: boolean },
) {
  const { id: copyId, ownerId, linkGeneration } = copy
  const inTime = parties.filter(({ roleId, email }) => {
    const seconds = delayMail(platform, ownerId, email ?? '', { isNew: false, ...kind })
    if (seconds === 0) return true
    platform.due.add(LATE_INVITATION, { copyId, roleId, linkGeneration }, { afterMs: seconds * 1000 })
    return false
  })
  inviteParties(platform, copy, inTime)
}

/** Of all links that somebody has missed, only the newest is mailed. */
export function inviteLate(platform: Platform, { copyId, roleId, linkGeneration }: LateInvitation) {
  const copy = platform.records.of(COPIES).get(copyId)
  if (copy?.linkGeneration !== linkGeneration || whyCannotSignNow(platform, copy, roleId)) return
  const parties = copy.parties.filter((party) => party.roleId === roleId)
  inviteInTime(platform, copy, parties, { isSigner: true })
}

/** While a meeting runs, the host's side signs its contracts on stage, and needs no mail for each copy. */
export const needsInvitation = (platform: Platform, copy: Copy, party: Party) =>
  party.kind === 'signer' || !isOfRunningSession(platform, copy)

export const announceCopy = ({ events }: Platform, { id, ownerId, groupId, roomId, sessionId }: StoredCopy) =>
  events.announce('contract.changed', ownerId, { copyId: id, groupId, roomId, sessionId })

function describe(event: CopyEvent, copy: Copy): [kind: ActivityKind, value?: string | number] {
  const nameOf = (roleId: string) => copy.parties.find((party) => party.roleId === roleId)?.name
  switch (event.type) {
    case 'sign':
      return [isCompleted(copy) ? 'signedLast' : 'signed', nameOf(event.signature.roleId)]
    case 'propose':
      return ['proposed', nameOf(event.roleId)]
    case 'dismiss':
      return ['dismissed']
    case 'amend':
      return ['amended', copy.revision]
    case 'edit':
      return ['edited', copy.revision]
    case 'renew':
      return ['renewed']
    case 'addEmail':
      return ['emailAdded', nameOf(event.roleId)]
    case 'requestLink':
      return ['linkRequested', nameOf(event.roleId)]
    case 'delete':
      return ['deleted']
    case 'finalize':
      return [event.file ? 'finished' : 'notFinished']
  }
}

/** The only way a stored copy changes: the event, the log, the history and the mails in one transaction. */
export function changeCopy(platform: Platform, copyId: string, event: CopyEvent): StoredCopy {
  const { records, clock, due } = platform
  return records.transaction(() => {
    const before = records.of(COPIES).need(copyId)
    const after = records.of(COPIES).update(copyId, applyCopyEvent(before, event, clock.now()))
    if (after.revision !== before.revision) {
      const change = event.type === 'amend' ? 'amendments updated' : 'contract edited'
      const closed = pickFields(before, REVISION_MEMBERS)
      records.of(CLOSED_REVISIONS).create({ ...closed, ownerId: before.ownerId, copyId, change })
    }
    logCopyActivity(platform, after, ...describe(event, after))
    const invited = partiesToInvite(before, after, event).filter((party) =>
      needsInvitation(platform, after, party),
    )
    const isSentAgain = after.linkGeneration !== before.linkGeneration || invited.length > 0
    refuseUnless(!isSentAgain || !findLostSigner(platform, after), 'signer_has_left')
    // Somebody whose contract gets new words all the time does not hear of it each time.
    inviteInTime(platform, after, invited, { isSigner: after.revision === before.revision })
    tellSender(platform, after, event)
    const dismissed = event.type === 'dismiss' && before.proposals.find(({ id }) => id === event.proposalId)
    if (dismissed) tellProposer(platform, after, dismissed)
    if (after.artifact.status === 'pending' && before.artifact.status !== 'pending')
      due.add(FINAL_PDF, { copyId })
    if (event.type === 'finalize' && event.file)
      mailSignedCopy(platform, after, signedCopyReaders(platform, after))
    announceCopy(platform, after)
    return after
  })
}
