/*
 * Serves and changes the details of the workspace that a caller works in. Both routes answer
 * through `showAccount`, which joins the stored workspace record with its owner's user record and
 * fills the gaps with defaults. A change passes the owner check, then `readChanges`, and only then
 * is it stored, handed to `renameAgency` and announced. A listener keeps the stored owner name in
 * step when an account is renamed, and seeding for checks adds example workspaces.
 */
import { cutText, textOf } from '@protocol/fields'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { type Caller, managesWorkspace } from '../../accounts/users/callers'
import { needEmail } from '../../accounts/users/newAccounts'
import { seedPerson } from '../../accounts/users/seedPerson'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { bodyOf, type Fields, normalizeEmail } from '../../ground/http/fields'
import { badRequest, forbidden } from '../../ground/refusal'
import {
  findAgency,
  findAgencyAbove,
  firstNameOfAgency,
  renameAgency,
  whiteLabelOf,
} from '../../partners/agency/agencies'
import type { Family, Platform } from '../../platform'
import { handoffEmailRoutes } from './handoffEmail'
import { WORKSPACE_TEXTS, type WorkspaceDetails, WORKSPACES } from './workspaces'

/** The workspace in which the caller works. */
export function showAccount({ records }: Platform, caller: Caller) {
  const { accountId, role } = caller
  const owner = records.of(USERS).need(accountId)
  // A workspace without a record is normal until its first change. Its time zone then reads "UTC"
  // with `timezoneExplicit` false, which tells this default from a chosen "UTC".
  const details: WorkspaceDetails = records.of(WORKSPACES).find({ ownerId: accountId }) ?? {}
  return {
    id: accountId,
    company_name: details.companyName ?? '',
    owner_name: details.ownerName || owner.name,
    // Pages treat the person with this address as the owner, so it is empty for people without a
    // role.
    owner_email: role ? owner.email : '',
    contact_email: details.contactEmail ?? '',
    phone: details.phone ?? '',
    timezone: details.timezone ?? 'UTC',
    timezoneExplicit: details.timezone !== undefined,
    timezoneShared: details.timezoneShared === true,
    locale: details.locale || owner.locale || null,
    partnerProfile: owner.partnerProfile ?? null,
    whiteLabel: whiteLabelOf({ records }, accountId),
    opensAgencyPortal: managesWorkspace(caller) && findAgency({ records }, accountId) !== null,
    settings: { agencyAccountId: findAgencyAbove({ records }, accountId)?.ownerId ?? null },
  }
}

/**
 * Holds only the fields that were sent, so a missing one keeps its stored value while an empty
 * text clears it. A refused value throws before the route has stored anything.
 */
function readChanges(body: Fields, signInAddress: string): WorkspaceDetails {
  const sent = Object.entries(WORKSPACE_TEXTS).filter(([field]) => field in body.all)
  const changes: WorkspaceDetails = Object.fromEntries(
    sent.map(([field, longest]) => [field, cutText(body.text(field).trim(), longest)]),
  )
  if ('ownerEmail' in body.all) {
    const email = needEmail(normalizeEmail(body.text('ownerEmail')))
    // The sign-in address is stored as an empty text, not as a copy that would go stale when that
    // address changes.
    changes.contactEmail = email === signInAddress ? '' : email
  }
  if ('timezone' in body.all) {
    changes.timezone = resolveTimeZoneName(body.text('timezone'))
    if (!changes.timezone) throw badRequest('Choose a time zone from the list.')
  }
  if ('timezoneShared' in body.all) changes.timezoneShared = body.flag('timezoneShared')
  return changes
}

function seedClinic(platform: Platform, hostId: string) {
  const person = seedPerson(platform, hostId)
  const partnerProfile = { kind: 'clinic-telehealth' }
  const ownerId = person('Klara Clinic', { ownsWorkspace: true, partnerProfile }).id
  platform.records.of(WORKSPACES).create({ ownerId, companyName: 'Riverside Clinic' })
  for (const [name, telehealthRole] of [
    ['Dorian Doctor', 'clinician'],
    ['Silvia Specialist', 'sales'],
  ] as const) {
    // The membership below takes its id and email from the new user, so both records name the same
    // person.
    const { id: userId, email } = person(name, { partnerProfile })
    const place = { role: 'cohost', status: 'active', allRooms: false, telehealthRole } as const
    platform.records.of(TEAM_MEMBERS).create({ ownerId, userId, email, name, roomIds: [], ...place })
  }
}

/** The workspace's own details: every member reads them, the owner changes them. */
export const accountFamily: Family = {
  routes(api, platform) {
    const { callers, records, events } = platform

    handoffEmailRoutes(api, platform)

    // The tour has stored the owner's name here, too. Colleagues read it beside the rooms.
    events.on('account.renamed', ({ ownerId, data }) => {
      // A name that differs from the old account name was chosen for this workspace and stays.
      // With "Ann" as the old name, a stored "Ann" is emptied and `showAccount` falls back to the
      // account's name, but "Dr. Ann" is kept.
      const stored = records.of(WORKSPACES).find({ ownerId })
      if (stored?.ownerName && stored.ownerName === data.before)
        records.of(WORKSPACES).update(stored.id, { ownerName: '' })
      renameAgency(platform, ownerId, textOf(data.before))
    })

    api.get('/team/account', (request) => ({
      success: true,
      data: showAccount(platform, callers.need(request)),
    }))

    api.put('/team/account', (request) => {
      const caller = callers.need(request)
      if (caller.role !== 'owner') throw forbidden('Only the workspace owner can change these details.')
      const changes = readChanges(bodyOf(request), caller.user.email)
      const workspaces = records.of(WORKSPACES)
      const ownerId = caller.accountId
      const stored = workspaces.find({ ownerId })
      // Must be read before the write, because `renameAgency` is given the name from before the
      // change.
      const nameBefore = firstNameOfAgency(platform, ownerId)
      if (stored) workspaces.update(stored.id, changes)
      else workspaces.create({ ...changes, ownerId })
      renameAgency(platform, ownerId, nameBefore)
      // Comes after the write, so a listener that reads the workspace finds the new values. The id
      // is the account's, as in `showAccount`, not that of the stored record.
      events.announce('record.updated', ownerId, { kind: 'workspace', id: ownerId })
      // Read afresh, so the page gets the texts as they were trimmed and cut.
      return { success: true, data: showAccount(platform, caller) }
    })
  },

  seed(platform, { hostId, isForChecks }) {
    if (!isForChecks) return
    platform.records
      .of(WORKSPACES)
      .create({ ownerId: hostId, companyName: 'Lumen Labs', timezone: 'Europe/Berlin' })
    seedClinic(platform, hostId)
  },
}
