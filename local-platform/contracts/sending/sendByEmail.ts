/*
 * Turns a send form into stored contract copies: one for each person, or a single one that all of
 * them share. `checkEmailSend` comes first and prepares a dispatch, `withSignaturePages` then
 * extends it for people without a template role, and `carryOutSend` makes the copies in one
 * transaction. The later steps rely on the earlier checks and don't repeat them. Copies are found
 * again by group id and creation key, so carrying out the same send twice makes only those that
 * are lacking.
 */
import {
  CONTRACT_MAX_FIELDS,
  CONTRACT_MAX_PAGES,
  CONTRACT_MAX_ROLES,
  CONTRACT_PDF_MAX_BYTES,
  isRoleId,
} from '@protocol/contracts/formats'
import { areDistinct } from '@protocol/contracts/readers'
import { ADDED_PAGE_ROLE_PREFIX, type SendPerson, type SendSettings } from '@protocol/contracts/sending'
import { CONTRACT_ROLE_COLORS } from '@/contracts/core/document/contractDraft'
import type { Caller } from '../../accounts/users/callers'
import { findColleague } from '../../accounts/users/colleagues'
import { runApart } from '../../ground/apart/runApart'
import { normalizeEmail } from '../../ground/http/fields'
import type { Platform } from '../../platform'
import { CONTRACT_FILES, keepFile } from '../contractFiles'
import { countMails, tellObservers } from '../copies/copyMails'
import type { Copy, Party } from '../copies/copyRecord'
import { mayHaveAttended } from '../inRooms'
import { needTemplate } from '../library/templates'
import type { addSignaturePages } from '../pdf/addSignaturePages'
import { type RefusalCode, refuseUnless } from '../refusals'
import { needAttachments } from './attachments'
import { castCopy, type Casting, type Dispatch, findCopyOf, prepareDispatch, sendCopies } from './dispatch'
import { isReadyToSend } from './readSetup'

/** What became of one person of a send. */
export type Outcome = { ok: true; copyId: string } | { ok: false; code: string }

/** A send that has been checked, and only waits to be carried out. */
export interface EmailSend {
  dispatch: Dispatch
  settings: SendSettings
}

/**
 * `addSignaturePages` is imported above as a type alone, which doesn't load its module here.
 * `runApart` gets the module's place and the export's name instead.
 */
const PAGE_ADDER = {
  module: new URL('../pdf/addSignaturePages.ts', import.meta.url),
  name: 'addSignaturePages',
}
/**
 * The one creation key for a shared copy, so its group holds at most one.
 */
const SHARED_COPY = 'shared'

/**
 * Send `d1` gives `email:d1` or `email-shared:d1`. Another copy type therefore means another
 * group, where earlier copies aren't found; `mayBecome` refuses that change once somebody has a
 * copy.
 */
export const groupIdOf = (sendId: string, { copyType }: SendSettings) =>
  `${copyType === 'shared' ? 'email-shared' : 'email'}:${sendId}`

const signerRoleIds = ({ parties }: Dispatch) =>
  parties.filter(({ kind }) => kind === 'signer').map(({ roleId }) => roleId)

/** The signer roles of separate copies that one and the same person takes in all of them. */
const otherRoleIds = ({ dispatch, settings }: EmailSend) =>
  settings.copyType === 'shared' ? [] : signerRoleIds(dispatch).filter((roleId) => roleId !== settings.roleId)

/**
 * Gives an answer only for a dispatch without added pages. Once `withSignaturePages` has added the
 * roles, these people count as holders of signer roles and the list is empty.
 */
const withAddedPage = ({ dispatch, settings }: EmailSend) =>
  settings.people.filter(({ roleId }) => !signerRoleIds(dispatch).includes(roleId))

function checkSharedRoles(send: EmailSend) {
  const { dispatch, settings } = send
  const held = settings.people.map(({ roleId }) => roleId)
  const added = withAddedPage(send)
  // The person's id comes from the form, so the joined role id has to pass `isRoleId` as well.
  const isOwnPage = ({ id, roleId }: SendPerson) => roleId === ADDED_PAGE_ROLE_PREFIX + id && isRoleId(roleId)
  const isEveryRoleHeld = signerRoleIds(dispatch).every((roleId) => held.includes(roleId))
  // With template roles A and B, holders of A and B plus one person with an own page pass. A alone
  // passes too, and `castCopy` leaves B out. A plus an own page is refused, as pages are added
  // only when all template signer roles are held.
  refuseUnless(
    areDistinct(held) && added.every(isOwnPage) && (isEveryRoleHeld || added.length === 0),
    'invalid_send_request',
  )
  // An added person takes one role, one page and two fields: three people need room for 3, 3 and
  // 6. This is settled before any PDF work starts.
  const hasRoom =
    dispatch.parties.length + added.length <= CONTRACT_MAX_ROLES &&
    dispatch.document.pages.length + added.length <= CONTRACT_MAX_PAGES &&
    dispatch.fields.length + 2 * added.length <= CONTRACT_MAX_FIELDS
  refuseUnless(hasRoom, 'invalid_send_request')
}

/** Checks all that concerns the whole send. `sendId` names its group, and with it the copies that it has made before. */
export function checkEmailSend(
  platform: Platform,
  caller: Caller,
  sendId: string,
  settings: SendSettings,
): EmailSend {
  const { accountId: ownerId, user } = caller
  const { templateId, templateRevision, subject, message, notifyHost, url, target } = settings
  const isShared = settings.copyType === 'shared'
  // Throws before anything is stored if the template, the host's side, the expiry or an attachment
  // doesn't hold up. Attachment sizes come from the stored files, not from the form.
  const dispatch = prepareDispatch(platform, {
    ownerId,
    user,
    groupId: groupIdOf(sendId, settings),
    template: needTemplate(platform, ownerId, templateId, templateRevision),
    participantRoleId: isShared ? undefined : settings.roleId,
    expiresAt: settings.expiry,
    teamAssignments: settings.teamAssignments,
    sequential: settings.sequential,
    fromName: settings.fromName,
    mail: { subject, message, notifyHost, files: needAttachments(platform, ownerId, settings.files) },
    observers: settings.observers.map(({ name, email }) => ({ name: name.trim(), email: email.trim() })),
    redirect: settings.redirect ? { url, target } : undefined,
  })
  const send = { dispatch, settings }
  // Nobody writes in the name of an address that is not theirs.
  refuseUnless(normalizeEmail(settings.fromEmail || user.email) === user.email, 'invalid_send_request')
  // Has to follow `prepareDispatch`, because the other roles are read from its parties. For a
  // shared copy that list is empty, since its people name their roles themselves.
  refuseUnless(isReadyToSend(settings, otherRoleIds(send)), 'invalid_send_request')
  // In a shared copy each person brings a role; in separate copies all people take
  // `settings.roleId`, which must be a signer role.
  if (isShared) checkSharedRoles(send)
  else refuseUnless(signerRoleIds(dispatch).includes(settings.roleId), 'invalid_send_request')
  return send
}

/** Gives the people of a shared copy who hold no role of the template a page and a role of their own. */
export async function withSignaturePages(platform: Platform, send: EmailSend): Promise<EmailSend> {
  const { dispatch, settings } = send
  const people = settings.copyType === 'shared' ? withAddedPage(send) : []
  if (people.length === 0) return send
  const source = platform.records.of(CONTRACT_FILES).need(dispatch.document.fileId)
  const added = await runApart<typeof addSignaturePages>(
    { ...PAGE_ADDER, account: dispatch.ownerId },
    platform.files.pathOf(source),
    dispatch.title,
    people,
  )
  // The size is known only after the pages are added. Checking it before `keepFile` means that a
  // refused document isn't stored.
  refuseUnless(added.bytes.length <= CONTRACT_PDF_MAX_BYTES, 'content_does_not_fit')
  const pages = [...(source.pages ?? []), ...added.pages]
  const file = await keepFile(
    platform,
    { ownerId: dispatch.ownerId, purpose: 'document', pages, shownBy: source.shownBy },
    'contract.pdf',
    added.bytes,
  )
  // New signers take these by position, so they don't repeat a color that a party already has.
  const freeColors = CONTRACT_ROLE_COLORS.filter(
    (color) => !dispatch.parties.some((party) => party.color === color),
  )
  const parties = people.map(({ roleId, name }, index): Party => {
    const color = freeColors[index] ?? ''
    // The address stays null here; `castCopy` fills it in when the person is cast in this role.
    return { roleId, roleName: 'Signer', kind: 'signer', color, name, email: null, isEmailEditable: true }
  })
  // For host, signer, team the last signer is at 1, so new ones go in at 2, before the team.
  // Without any signer, -1 + 1 puts them first.
  const afterSigners = dispatch.parties.findLastIndex(({ kind }) => kind === 'signer') + 1
  const sizes = pages.map(({ width, height }) => ({ width, height }))
  // `sourcePages` keeps the template's own count: a template of 3 pages with 2 added ends with 5
  // `pages` and `sourcePages` 3.
  return {
    settings,
    dispatch: {
      ...dispatch,
      document: { ...dispatch.document, fileId: file.id, sha256: file.sha256, pages: sizes },
      parties: dispatch.parties.toSpliced(afterSigners, 0, ...parties),
      fields: [...dispatch.fields, ...added.fields],
    },
  }
}

/** Who a person of the form is, or why that cannot be told. Tests refuse one with `{ switch: 'contractSigner', email }`. */
function identify(
  platform: Platform,
  { ownerId }: Dispatch,
  person: SendPerson,
): Omit<Casting, 'roleId'> | RefusalCode {
  // Success is an object and refusal a string, which is how the callers tell them apart with
  // `typeof`.
  const { name, binding } = person
  const email = person.email.trim()
  if (platform.faults.switched('contractSigner', (fault) => fault.email === email))
    return 'recipient_resolution_failed'
  // A member's name and address come from their account, whatever the form says, and the address
  // is locked.
  if (binding?.source === 'member') {
    const member = findColleague(platform, ownerId, binding.userId)
    return member
      ? { name: member.name, email: member.email, isEmailEditable: false }
      : 'recipient_resolution_failed'
  }
  // Attendance is checked, but the name and address are still those of the form. `isEmailEditable`
  // is left unset, so the role's own value stays.
  if (binding?.source === 'attendee' && !mayHaveAttended(platform, ownerId, binding))
    return 'participant_resolution_failed'
  return { name, email }
}

function castSeparateCopy(platform: Platform, send: EmailSend, person: SendPerson): Copy | RefusalCode {
  const { dispatch, settings } = send
  const identity = identify(platform, dispatch, person)
  if (typeof identity === 'string') return identity
  const others = otherRoleIds(send).map((roleId) => {
    const { name = '', email = '' } = settings.shared[roleId] ?? {}
    return { roleId, name, email: email.trim() }
  })
  // The person's id becomes the creation key, by which a repeated send finds this copy.
  return castCopy(dispatch, person.id, [{ ...identity, roleId: settings.roleId }, ...others])
}

/** The host's side keeps its places in the order; the signers fill theirs in the order of the form. */
function castSharedCopy(platform: Platform, { dispatch, settings }: EmailSend): Copy | RefusalCode {
  const castings: Casting[] = []
  for (const person of settings.people) {
    const identity = identify(platform, dispatch, person)
    // One person who can't be identified refuses the whole shared copy, so all its people get that
    // same code.
    if (typeof identity === 'string') return identity
    castings.push({ ...identity, roleId: person.roleId })
  }
  const copy = castCopy(dispatch, SHARED_COPY, castings)
  // Signer parties in the order of the form. With parties A, host, B and a form that lists B
  // before A, the next line gives B, host, A.
  const signers = castings.flatMap(({ roleId }) => copy.parties.filter((party) => party.roleId === roleId))
  const parties = copy.parties.map((party) => (party.kind === 'signer' ? (signers.shift() ?? party) : party))
  return { ...copy, parties }
}

/** Makes the copies that the send has not made yet, all in one transaction. Returns each person's outcome by their id. */
export function carryOutSend(platform: Platform, send: EmailSend): Record<string, Outcome> {
  const { dispatch, settings } = send
  const isShared = settings.copyType === 'shared'
  return platform.records.transaction(() => {
    const keyOf = (person: SendPerson) => (isShared ? SHARED_COPY : person.id)
    // For a shared copy this is everybody or nobody, since all people have the same key.
    const lacking = settings.people.filter((person) => !findCopyOf(platform, dispatch, keyOf(person)))
    // With no copy lacking, the shared contacts and observers aren't counted again either.
    const others = lacking.length > 0 ? [...Object.values(settings.shared), ...settings.observers] : []
    countMails(
      platform,
      dispatch.ownerId,
      [...lacking, ...others].map(({ email }) => email),
    )
    const shared = isShared && lacking.length > 0 ? castSharedCopy(platform, send) : null
    // All people of a shared copy map to the same object, which the `Set` below reduces to one
    // copy. Strings are refusals and are dropped there.
    const made = new Map(
      lacking.map((person) => [person, shared ?? castSeparateCopy(platform, send, person)]),
    )
    const copies = [...new Set(made.values())].filter((copy) => typeof copy !== 'string')
    sendCopies(platform, copies)
    const reached = lacking.filter((person) => typeof made.get(person) !== 'string')
    // Observers hear of people whose copy was made in this run, not of those reached earlier or
    // refused.
    if (reached.length > 0)
      tellObservers(
        platform,
        dispatch,
        reached.map(({ name }) => name.trim()),
      )
    const outcomeOf = (person: SendPerson): Outcome => {
      const refused = made.get(person)
      if (typeof refused === 'string') return { ok: false, code: refused }
      // Looks the copy up again, which covers both those just stored and those from an earlier
      // attempt.
      const copy = findCopyOf(platform, dispatch, keyOf(person))
      return copy ? { ok: true, copyId: copy.id } : { ok: false, code: 'recipient_resolution_failed' }
    }
    return Object.fromEntries(settings.people.map((person) => [person.id, outcomeOf(person)]))
  })
}
