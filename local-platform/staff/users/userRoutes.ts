/*
 * Registers the staff routes that list, show, create and edit accounts and keep their tags and
 * notes. A route for one account resolves the user of the path first, so a missing or leaving
 * account is refused before the body is read. Changes to profile and tags must also pass the check
 * for colleagues' accounts, which notes do not need. The handlers of changes return the line for
 * the audit log along with their result.
 */
import { cutText, listOf, textOf, trimmedTextOf } from '@protocol/fields'
import { LONGEST_STAFF_NOTE } from '@protocol/staff'
import { text } from '@/lib/language/text'
import { openResets } from '../../accounts/password-reset/resets'
import { createAccount, needEmail, needName } from '../../accounts/users/newAccounts'
import { type User, USERS } from '../../accounts/users/users'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { badRequest, naming, notFound } from '../../ground/refusal'
import { firstNameOfAgency, renameAgency } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { companyOf, WORKSPACES } from '../../workspace/account/workspaces'
import type { StaffRoutes } from '../guard/staffRoutes'
import { findUsers, listUserTags } from './findUsers'
import { showUserDetail } from './showUserDetail'
import { aboutUser, needRightOver, needUser, STAFF_NOTES, SYNTHETIC_TAG } from './staffUsers'

/** What staff may change of a profile, with the most characters of each. The address is not among them. */
const PROFILE_TEXTS = { name: 50, username: 50, phone: 40, companyName: 120 }
const MAX_TAGS = 30
const LONGEST_TAG = 40

/** The text of a staff note. */
export function needNote(body: Fields): string {
  // A note that is too long is refused, not cut as the profile texts are, so staff don't lose its
  // end unnoticed.
  const note = body.needText('note', 'Write the note first.')
  if (note.length > LONGEST_STAFF_NOTE) throw badRequest(`A note may have ${LONGEST_STAFF_NOTE} characters.`)
  return note
}

/** Mails somebody the link and the code with which they set a password. */
export const sendPasswordReset = (platform: Platform, email: string, { isNewAccount = false } = {}) =>
  openResets(platform).send(email, {
    returnTo: '',
    isRoleInvite: false,
    letter: isNewAccount ? 'welcome' : 'byStaff',
  })

function readTags(body: Fields): string[] {
  // A missing list is refused as well. Taken for an empty one, it would remove the tags that the
  // account has.
  if (!Array.isArray(body.all.tags)) throw badRequest('Tags must be a list.')
  // Trimming comes before the Set, so "vip" and " vip " become one tag, and texts that are empty
  // by then drop out. Case is kept: "VIP" and "vip" stay two tags. The limits below apply to the
  // result, so 31 entries of which two are equal still pass.
  const tags = [...new Set(listOf(body.all.tags).map(trimmedTextOf))].filter(Boolean)
  if (tags.length > MAX_TAGS || tags.some(({ length }) => length > LONGEST_TAG))
    throw badRequest(
      ...naming(text('An account may have {count} tags of {length} characters each.'), {
        count: MAX_TAGS,
        length: LONGEST_TAG,
      }),
    )
  return tags
}

function profileRoutes(routes: StaffRoutes, platform: Platform) {
  const [users, workspaces] = [platform.records.of(USERS), platform.records.of(WORKSPACES)]
  // Without "as const" the action would widen to a plain string. Both routes below share it.
  const rule = { action: 'platform.user.profile.update' } as const

  routes.change('PUT', '/users/:userId/profile', rule, (call) => {
    const user = needRightOver(call, needUser(platform, call))
    // The comparison below needs the company name that staff see, so companyOf's answer replaces
    // the one in the user's own record.
    const shown: User = { ...user, companyName: companyOf(platform, user.id) }
    // A field that is absent from the body stays as it is, while an empty text counts as a value.
    // Texts are trimmed and cut before they are compared: " Ada " is no change for somebody named
    // "Ada", and a name of 60 characters is compared and stored with 50. A missing value equals an
    // empty text.
    const changes = Object.entries(PROFILE_TEXTS)
      .filter(([field]) => field in call.body.all)
      .map(([field, longest]) => [field, cutText(call.body.text(field).trim(), longest)] as const)
      .filter(([field, value]) => value !== (shown[field] ?? ''))
    // Nothing is written or announced then, and the log gets no line.
    if (changes.length === 0) return { audit: null }
    const changed = Object.fromEntries(changes)
    // Checked before the update, so a refused name leaves the record untouched. An unchanged name
    // is not checked, so it can't block a new phone number.
    if (changed.name !== undefined) changed.name = needName(changed.name)
    // Read before the update, because renameAgency below needs the agency's name as it was under
    // the old profile.
    const agencyName = firstNameOfAgency(platform, user.id)
    const { name, companyName } = users.update(user.id, changed)
    if (name !== user.name) platform.events.announce('account.renamed', user.id, { before: user.name })
    // Its owner has entered the company there.
    const workspace = 'companyName' in changed && workspaces.find({ ownerId: user.id })
    // The company stands in two records, which must change together. A user without a workspace
    // has it in the user record alone.
    if (workspace) workspaces.update(workspace.id, { companyName: textOf(companyName) })
    renameAgency(platform, user.id, agencyName)
    return { audit: aboutUser(user, `Changed ${Object.keys(changed).join(', ')}`) }
  })

  routes.change('PATCH', '/users/:userId/tags', rule, (call) => {
    const user = needRightOver(call, needUser(platform, call))
    const tags = readTags(call.body)
    // The flag is true or absent, not false. Taking the tag away therefore clears it and brings
    // the account back into the list.
    const isSynthetic = tags.some((tag) => tag.toLowerCase() === SYNTHETIC_TAG) || undefined
    // An empty list is stored as undefined, so that the list of tags in use, which asks for
    // accounts with staffTags, passes over this one.
    users.update(user.id, { staffTags: tags.length > 0 ? tags : undefined, isSynthetic })
    return { audit: aboutUser(user, tags.length > 0 ? `Tags: ${tags.join(', ')}` : 'Removed all tags') }
  })
}

function noteRoutes(routes: StaffRoutes, platform: Platform) {
  const notes = platform.records.of(STAFF_NOTES)

  routes.change('POST', '/users/:userId/notes', { action: 'platform.user.note.create' }, (call) => {
    const user = needUser(platform, call)
    const { name, email } = call.staff.user
    // The author is copied into the note, so a later change of that staff member's name or address
    // doesn't alter it.
    const { id } = notes.create({ ownerId: user.id, note: needNote(call.body), author: { name, email } })
    return { data: { id }, audit: aboutUser(user, 'Added a note') }
  })

  routes.change('DELETE', '/users/:userId/notes/:noteId', { action: 'platform.user.note.delete' }, (call) => {
    const user = needUser(platform, call)
    // Both ids must match. A note of another account removes nothing under this path and is
    // reported as missing.
    if (notes.removeWhere({ id: call.param('noteId'), ownerId: user.id }) === 0)
      throw notFound('This note does not exist.')
    return { audit: aboutUser(user, 'Deleted a note') }
  })
}

/** Finding and adding accounts, and what staff write down about them. */
export function userRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/users', ({ query }) => findUsers(platform, query))
  routes.read('/user-tags', () => listUserTags(platform))
  routes.read('/users/:userId', (call) => showUserDetail(platform, needUser(platform, call)))

  routes.change('POST', '/users', { action: 'platform.user.create' }, ({ body }) => {
    const name = needName(body.text('name'))
    const email = needEmail(normalizeEmail(body.text('email')))
    // The account starts without a password. Its owner sets one through the mailed link, either
    // the welcome letter below or a later reset.
    const user = createAccount(platform, { name, email, passwordHash: null, ownsWorkspace: true })
    const resetEmailSent = body.flag('sendWelcome')
    if (resetEmailSent) sendPasswordReset(platform, email, { isNewAccount: true })
    return { data: { id: user.id, resetEmailSent }, audit: aboutUser(user, 'Created the account') }
  })

  profileRoutes(routes, platform)
  noteRoutes(routes, platform)
}
