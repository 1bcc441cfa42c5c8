import { pickFields } from '@protocol/contracts/readers'
import { cutText } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import type { Platform } from '../../platform'
import { refuseUnless } from '../refusals'
import { applyCopyEvent, type CopyEvent, isCompleted, partiesToInvite } from './copyLife'
import { invite, mailSignedCopy, signedCopyAddresses, tellSender } from './copyMails'
import {
  ACTIVITY,
  CLOSED_REVISIONS,
  COPIES,
  type Copy,
  type Party,
  REVISION_MEMBERS,
  type StoredCopy,
} from './copyRecord'

/** A copy of the caller's account; any other does not exist for them. */
export function needCopy({ records }: Platform, { accountId }: Caller, copyId: string): StoredCopy {
  const copy = records.of(COPIES).get(copyId)
  refuseUnless(copy?.ownerId === accountId, 'copy_not_found')
  refuseUnless(!copy.isDeleted, 'copy_deleted')
  return copy
}

/** Adds a line to the copy's log. */
export function logActivity({ records }: Platform, { id, ownerId }: StoredCopy, text: string) {
  records.of(ACTIVITY).create({ ownerId, copyId: id, text: cutText(text, 200) })
}

/** Mails the invitations, and logs them. */
export function inviteParties(platform: Platform, copy: StoredCopy, parties: readonly Party[]) {
  for (const party of parties) invite(platform, copy, party)
  if (parties.length > 0)
    logActivity(platform, copy, `Invitation queued for ${parties.map(({ name }) => name).join(', ')}.`)
}

/** The host's side signs a live contract on stage, and needs no mail for each of its copies. */
export const needsInvitation = (copy: Copy, party: Party) => !copy.sessionId || party.kind === 'signer'

export const announceCopy = ({ events }: Platform, { id, ownerId, groupId, roomId, sessionId }: StoredCopy) =>
  events.announce('contract.changed', ownerId, { copyId: id, groupId, roomId, sessionId })

function describe(event: CopyEvent, copy: Copy): string {
  const nameOf = (roleId: string) => copy.parties.find((party) => party.roleId === roleId)?.name
  switch (event.type) {
    case 'sign':
      return `${nameOf(event.signature.roleId)} signed${isCompleted(copy) ? ', which completes the contract' : ''}.`
    case 'propose':
      return `${nameOf(event.roleId)} proposed a change.`
    case 'dismiss':
      return 'A proposal was dismissed.'
    case 'amend':
      return `The amendments were updated. Everyone must sign revision ${copy.revision}.`
    case 'edit':
      return `The contract was edited and is now revision ${copy.revision}.`
    case 'renew':
      return 'New signing links replaced the earlier ones.'
    case 'addEmail':
      return `An email address was added for ${nameOf(event.roleId)}.`
    case 'requestLink':
      return `${nameOf(event.roleId)} asked for a new link.`
    case 'delete':
      return 'The copy was deleted.'
    case 'finalize':
      return event.file ? 'The signed PDF is ready.' : 'The signed PDF could not be made.'
  }
}

/** The only way a stored copy changes: the event, the log, the history and the mails in one transaction. */
export function changeCopy(platform: Platform, copyId: string, event: CopyEvent): StoredCopy {
  const { records, clock } = platform
  const changed = records.together(() => {
    const before = records.of(COPIES).need(copyId)
    const after = records.of(COPIES).update(copyId, applyCopyEvent(before, event, clock.now()))
    if (after.revision !== before.revision) {
      const change = event.type === 'amend' ? 'amendments updated' : 'contract edited'
      const closed = pickFields(before, REVISION_MEMBERS)
      records.of(CLOSED_REVISIONS).create({ ...closed, ownerId: before.ownerId, copyId, change })
    }
    logActivity(platform, after, describe(event, after))
    const invited = partiesToInvite(before, after).filter((party) => needsInvitation(after, party))
    inviteParties(platform, after, invited)
    tellSender(platform, after, event)
    if (event.type === 'finalize' && event.file) mailSignedCopy(platform, after, signedCopyAddresses(after))
    return after
  })
  announceCopy(platform, changed)
  return changed
}
