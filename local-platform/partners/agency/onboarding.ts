import { cutText, listOf, numberOf, recordOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import type { BulkOnboardResult, BulkOnboardVerdict } from '@protocol/partners/agency'
import { isAgencyEmail } from '@/lib/agency/agencyBrand'
import { parseNumberedCsv } from '@/lib/csv/readCsv'
import { text } from '@/lib/language/text'
import { countInvitation } from '../../accounts/invites/mailLimits'
import { openResets } from '../../accounts/password-reset/resets'
import { USERS } from '../../accounts/users/users'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { addClientMember, CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { logAction } from './activity'
import { notifyAgency, type PortalVisit } from './agencies'
import { showMembers } from './holdings'

export const ONBOARDING_TEMPLATE =
  'firstName,lastName,email,notes\r\nJane,Doe,jane@example.com,Starts in March\r\n'

/** Of one batch: others wait while its accounts are made. */
const MOST_ROWS = 500

/** The columns of a file, by their names in lower case and without blanks or dashes. */
const COLUMNS = new Map([
  ['firstname', 'firstName'],
  ['lastname', 'lastName'],
  ['name', 'firstName'],
  ['email', 'email'],
  ['emailaddress', 'email'],
  ['notes', 'notes'],
])

function parseFile(csv: string) {
  try {
    return parseNumberedCsv(csv)
  } catch {
    throw badRequest(text('The file cannot be read: a quotation mark is never closed.'))
  }
}

function rowsOfFile(csv: string): AnyRecord[] {
  const [head, ...lines] = parseFile(csv)
  if (!head) return []
  const fields = head.cells.map((name) => COLUMNS.get(name.toLowerCase().replace(/[\s_-]/g, '')))
  if (!fields.includes('email'))
    throw badRequest(text('The first line of the file must name a column "email".'))
  return lines.map(({ cells, line }) => ({
    ...Object.fromEntries(fields.flatMap((field, column) => (field ? [[field, cells[column]]] : []))),
    source: 'csv',
    rowNumber: line,
  }))
}

function judgeRow(
  { records }: Platform,
  { agency: { ownerId } }: PortalVisit,
  row: AnyRecord,
  position: number,
  seen: Set<string>,
) {
  const read = (field: string, longest: number) => cutText(trimmedTextOf(row[field]), longest)
  const [firstName, lastName, email] = [
    read('firstName', 50),
    read('lastName', 50),
    normalizeEmail(read('email', 320)),
  ]
  const fullName = `${firstName} ${lastName}`.trim()
  const name = cutText(fullName || (email.split('@', 1)[0] ?? ''), 50)
  const errors = isAgencyEmail(email)
    ? []
    : [email ? text('This is no valid email address.') : text('Email is required.')]
  const skippedReasons = seen.has(email)
    ? [text('An earlier row has this address.')]
    : records.of(USERS).find({ email })
      ? [text('An account with this email exists already.')]
      : records.of(CLIENT_MEMBERS).find({ ownerId, email })
        ? [text('This person is a member already.')]
        : []
  if (errors.length === 0) seen.add(email)
  const status = errors.length > 0 ? 'invalid' : skippedReasons.length > 0 ? 'skipped' : 'valid'
  return {
    rowNumber: numberOf(row.rowNumber, position + 1),
    source: row.source === 'csv' ? 'csv' : 'manual',
    email,
    status,
    normalized: { email, name, firstName, lastName, notes: read('notes', 1000) },
    errors,
    skippedReasons,
    ...(status === 'valid' &&
      !fullName && { warning: text('No name given: the start of the address is used.') }),
  } satisfies BulkOnboardVerdict
}

function judgeRows(platform: Platform, visit: PortalVisit, rows: readonly unknown[]) {
  if (rows.length > MOST_ROWS) throw badRequest(text('Onboard at most 500 members at a time.'))
  const seen = new Set<string>()
  return rows.map((row, position) => judgeRow(platform, visit, recordOf(row), position, seen))
}

function resultOf(rows: BulkOnboardVerdict[]): BulkOnboardResult {
  const count = (wanted: BulkOnboardVerdict['status']) =>
    rows.filter(({ status }) => status === wanted).length
  const summary = {
    validRows: count('valid'),
    createdRows: count('created'),
    skippedRows: count('skipped'),
    invalidRows: count('invalid'),
    totalRows: rows.length,
  }
  return { rows, summary }
}

/** What would become of each row of the file, and of each typed one. Nothing is stored. */
export const previewOnboarding = (platform: Platform, visit: PortalVisit, body: Fields): BulkOnboardResult =>
  resultOf(judgeRows(platform, visit, [...rowsOfFile(body.text('csvText')), ...listOf(body.all.rows)]))

/** Judges every row again, offers accounts to the valid ones, and mails each a link to accept theirs. */
export function commitOnboarding(platform: Platform, visit: PortalVisit, body: Fields): BulkOnboardResult {
  const { records, clock } = platform
  const { agency } = visit
  const rows = judgeRows(platform, visit, listOf(body.all.rows))
  const people = rows.filter(({ status }) => status === 'valid').map(({ normalized }) => normalized)
  const offers = records.together(() =>
    people.map((person) => {
      countInvitation(platform, agency.ownerId, person.email, { isListed: true })
      logAction(platform, visit, {
        type: 'member',
        actionLabel: text('Member added'),
        targetName: person.name,
        summary: `${person.name}, ${person.email}`,
      })
      const { id } = addClientMember(platform, agency.ownerId, person)
      return records.of(CLIENT_MEMBERS).update(id, { invitedAt: clock.isoNow() })
    }),
  )
  const resets = openResets(platform)
  for (const offer of offers) resets.send(offer.email, { returnTo: '', isRoleInvite: false, offer })
  if (people.length > 0)
    notifyAgency(
      platform,
      agency,
      'newMember',
      `New members at ${agency.name}`,
      people.map(({ name, email }) => `${name}, ${email}`).join('\n'),
    )
  const outcome = rows.map((row): BulkOnboardVerdict =>
    row.status === 'valid' ? { ...row, status: 'created' } : row,
  )
  return { ...resultOf(outcome), members: showMembers(platform, agency) }
}
