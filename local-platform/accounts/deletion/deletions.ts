import { randomBytes } from 'node:crypto'
import { isWritingFinalPdfs } from '../../contracts/copies/signedPdfs'
import { isMailingRegistrants } from '../../events/mails/registrantMails'
import { cancelUpcoming, MAX_AT_ONCE } from '../../events/schedule/cancelUpcoming'
import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import { deleteOrAlert, endDeletionAlerts } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { removeRoom } from '../../workspace/rooms/roomAccess'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { hasProvedAddress } from '../users/provedAddress'
import { USERS, TEAM_MEMBERS } from '../users/users'
import { deletionOf, DELETIONS, type Deletion, describeDeletion } from './deletionRecord'

/** Long enough that a person sees it run. */
const DELETION_TAKES_MS = 5_000
const MAILS_TAKE_MS = 100
/** The pause after each group of cancelled sessions, so that other work gets its turn. */
const REST_MS = 1_000
const RETRY_AFTER_MS = 60 * 60_000

/** Deletes accounts with all that they own. The sign-ins end at once, the records a moment later. */
export function openDeletions(platform: Platform) {
  const { records, signIns, clock, events, files } = platform
  const deletions = records.of(DELETIONS)

  /** Ends some of the sessions and rooms. Returns when to go on, or null once only a moment's work is left. */
  const clearSome = (userId: string): number | null => {
    // Wait for mails to the registrants of cancelled events, and for the final PDFs of signers.
    if (isMailingRegistrants(platform, userId) || isWritingFinalPdfs(platform, userId)) return MAILS_TAKE_MS
    if (cancelUpcoming(platform, userId, MAX_AT_ONCE).length > 0) return REST_MS
    const rooms = records.of(ROOMS).list({ ownerId: userId }, { limit: MAX_AT_ONCE })
    if (rooms.length < MAX_AT_ONCE) return null
    for (const room of rooms) removeRoom(platform, room)
    return 0
  }
  /** Removes some of what is left. Returns when to go on, or null once all is gone. */
  const removeSome = ({ id, userId }: Pick<Stored<Deletion>, 'id' | 'userId'>): number | null => {
    const { isTold, isByStaff = false } = deletions.need(id)
    if (!isTold)
      records.transaction(() => {
        const email = records.of(USERS).get(userId)?.email ?? ''
        events.announce('account.deleting', userId, { email, isByStaff })
        const memberships = records.of(TEAM_MEMBERS)
        for (const place of memberships.list({ userId })) memberships.update(place.id, { status: 'removed' })
        deletions.update(id, { isTold: true })
      })
    if (files.removeSomeOwnedBy(userId) || records.removeSomeOwnedBy(userId)) return 0
    records.transaction(() => {
      records.of(USERS).remove(userId)
      signIns.forget(userId)
      endDeletionAlerts(platform, userId)
      deletions.update(id, { isCompleted: true })
    })
    events.announce('account.deleted', userId)
    return null
  }
  const completeAfter = (delayMs: number, { id, userId }: Pick<Stored<Deletion>, 'id' | 'userId'>) =>
    clock.after(delayMs, () => {
      // The deletion may be complete already, if both staff and the owner asked for it, or missing,
      // if it couldn't be stored.
      if (deletions.get(id)?.isCompleted !== false) return
      const what = 'Their account could not be deleted yet. It is tried again every hour.'
      const alert = { type: 'account_deletion_stalled', what } as const
      let goOnAfterMs: number | null = RETRY_AFTER_MS
      deleteOrAlert(platform, userId, alert, () => {
        goOnAfterMs = clearSome(userId) ?? removeSome({ id, userId })
      })
      if (goOnAfterMs !== null) completeAfter(goOnAfterMs, { id, userId })
    })
  // A restart must not leave an accepted deletion half done.
  for (const deletion of deletions.list({ isCompleted: false })) completeAfter(DELETION_TAKES_MS, deletion)

  /**
   * Tells the owner, because a thief may have asked. An address that was only typed gets no mail:
   * it may be a stranger's.
   */
  function tellOwner(userId: string, isByStaff: boolean) {
    const user = records.of(USERS).get(userId)
    if (user && hasProvedAddress(user)) platform.outbox.send(goodbyeLetter(platform, user.email, isByStaff))
  }

  return {
    start(userId: string, { isByStaff = false } = {}) {
      const statusToken = randomBytes(32).toString('base64url')
      const deletion = records.transaction(() => {
        const known = deletions.find({ userId })
        if (!known) {
          tellOwner(userId, isByStaff)
          events.announce('account.closing', userId)
        }
        const asked = known ?? deletions.create({ userId, statusToken, isByStaff, isCompleted: false })
        const details = { deletionStatusToken: asked.statusToken }
        signIns.endAllOf(userId, 'account_deletion', { details })
        return asked
      })
      completeAfter(DELETION_TAKES_MS, deletion)
      return describeDeletion(deletion)
    },
    of: (userId: string) => deletionOf(platform, userId),
    byStatusToken: (statusToken: string) => describeDeletion(deletions.find({ statusToken })),
  }
}

export type Deletions = ReturnType<typeof openDeletions>

const goodbyeLetter = (platform: Platform, to: string, isByStaff: boolean) =>
  letter({
    to,
    fromName: homeOf(platform, to).name,
    subject: 'Your account is being deleted',
    lines: isByStaff
      ? [
          'Our support team is deleting your account, and all devices were signed out. This cannot be undone.',
          'If you think that this is a mistake, contact support.',
        ]
      : [
          'Your account is being deleted, and all devices were signed out. This cannot be undone.',
          'If you did not ask for this, contact support at once: somebody may know your password.',
        ],
  })
