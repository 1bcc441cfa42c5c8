/*
 * Adds many members to an agency at once, from a CSV file or from typed rows. `previewOnboarding`
 * reads the file and judges its rows, while `commitOnboarding` takes finished rows, judges them
 * once to count the invitations and again just before it creates each member. Both go through
 * `judgeRow`, which compares a row with the stored records and with the addresses seen earlier in
 * the same pass. So rows must be judged in order, with one set of addresses for each pass.
 */
import { isEmailAddress } from '@protocol/emailAddress'
import { cutText, listOf, numberOf, recordOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import type { BulkOnboardResult, BulkOnboardVerdict } from '@protocol/partners/agency'
import { parseNumberedCsv } from '@/lib/csv/readCsv'
import { text } from '@/lib/language/text'
import { countInvitation } from '../../accounts/invites/mailLimits'
import { openResets } from '../../accounts/password-reset/resets'
import { USERS } from '../../accounts/users/users'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { inPieces } from '../../ground/inPieces'
import { cleanPersonName } from '../../ground/personName'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { addClientMember, CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { logAction } from './activity'
import { notifyAgency, type PortalCaller } from './agencies'
import { showMembers } from './holdings'

export const ONBOARDING_TEMPLATE =
  'firstName,lastName,email,notes\r\nJane,Doe,jane@example.com,Starts in March\r\n'

/**
 * Holds for the rows of the file and the typed ones together, since `judgeRows` counts both.
 */
const MAX_ROWS = 500
/** Notes may have several lines. Rows without values are not counted, but each takes time. */
const MAX_LINES = 10 * MAX_ROWS
const TOO_MANY = text('Onboard at most 500 members at a time.')
const JUDGED_AT_ONCE = 50
/**
 * Smaller than the piece for judging, because these rows are also stored and mailed within a
 * transaction.
 */
const OFFERED_AT_ONCE = 5

/** The columns of a file, by their names in lower case and without blanks or dashes. */
const COLUMNS = new Map([
  ['firstname', 'firstName'],
  ['lastname', 'lastName'],
  ['name', 'name'],
  ['fullname', 'name'],
  ['email', 'email'],
  ['emailaddress', 'email'],
  ['notes', 'notes'],
])

function parseFile(csv: string) {
  // Checked before the parser runs. The split stops after one part more than allowed, so a huge
  // file isn't cut up completely just to be counted. Several line breaks in a row count as one.
  if (csv.trimEnd().split(/[\r\n]+/, MAX_LINES + 1).length > MAX_LINES) throw badRequest(TOO_MANY)
  try {
    // Reads the heading and one row more than allowed, so that a file with too many rows is
    // refused.
    return parseNumberedCsv(csv, MAX_ROWS + 2)
  } catch {
    throw badRequest(text('The file cannot be read: a quotation mark is never closed.'))
  }
}

function rowsOfFile(csv: string): AnyRecord[] {
  const [head, ...lines] = parseFile(csv)
  // An empty file is no error, so a preview can consist of typed rows alone.
  if (!head) return []
  // Maps each known field to the index of its column: `E-Mail` becomes `email`. If two headings
  // mean the same field, the later column wins.
  const columns = new Map(
    head.cells.map((name, column) => [COLUMNS.get(name.toLowerCase().replace(/[\s_-]/g, '')), column]),
  )
  // All unknown headings ended up under this one key.
  columns.delete(undefined)
  // Many exports name people twice: in full, and in two columns.
  const fullName = columns.get('name')
  // With the headings `Name,Email`, the cell `Ana Lima` becomes the first name as a whole, and the
  // last name stays empty.
  if (fullName !== undefined && !columns.has('firstName')) columns.set('firstName', fullName)
  if (!columns.has('email')) throw badRequest(text('The first line of the file must name a column "email".'))
  // `line` comes from the parser and stays with the row, so that a verdict can be matched to its
  // place in the file.
  return lines.map(({ cells, line }) => ({
    ...Object.fromEntries([...columns].map(([field, column]) => [field, cells[column]])),
    source: 'csv',
    rowNumber: line,
  }))
}

/**
 * Stores no record but adds to `seen`, so of several rows with one address the first can be valid
 * and the later ones are skipped.
 */
function judgeRow(
  { records }: Platform,
  { agency: { ownerId } }: PortalCaller,
  row: AnyRecord,
  position: number,
  seen: Set<string>,
) {
  // Values that are too long are cut, not refused.
  const read = (field: string, longest: number) => cutText(trimmedTextOf(row[field]), longest)
  const [firstName, lastName, email] = [
    read('firstName', 50),
    read('lastName', 50),
    normalizeEmail(read('email', 320)),
  ]
  const fullName = cleanPersonName(`${firstName} ${lastName}`, 50)
  const name = fullName || cutText(email.split('@', 1)[0] ?? '', 50)
  const errors = isEmailAddress(email)
    ? []
    : [email ? text('This is no valid email address.') : text('Email is required.')]
  // Stops at the first reason that applies, so a row has at most one and later lookups are spared.
  const listReasonsToSkip = () => {
    if (seen.has(email)) return [text('An earlier row has this address.')]
    if (records.of(USERS).find({ email })) return [text('An account with this email exists already.')]
    const isMember = records.of(CLIENT_MEMBERS).find({ ownerId, email }) !== null
    return isMember ? [text('This person is a member already.')] : []
  }
  const skippedReasons = listReasonsToSkip()
  // Comes after the check above, or each row would find itself. Faulty addresses aren't
  // remembered, so two rows without an address are both invalid and the second isn't called a
  // duplicate.
  if (errors.length === 0) seen.add(email)
  const statusIfValid = skippedReasons.length > 0 ? 'skipped' : 'valid'
  const status = errors.length > 0 ? 'invalid' : statusIfValid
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

async function judgeRows(platform: Platform, visit: PortalCaller, rows: readonly unknown[]) {
  if (rows.length > MAX_ROWS) throw badRequest(TOO_MANY)
  // Shared by all pieces, so that row 60 is still recognized as a repetition of row 10.
  const seen = new Set<string>()
  // `from` is where the piece starts: the fourth row of the second piece has position 53.
  return inPieces(rows, JUDGED_AT_ONCE, (piece, from) =>
    piece.map((row, index) => judgeRow(platform, visit, recordOf(row), from + index, seen)),
  )
}

function resultOf(rows: BulkOnboardVerdict[]): BulkOnboardResult {
  const count = (wanted: BulkOnboardVerdict['status']) =>
    rows.filter(({ status }) => status === wanted).length
  // A preview has no created rows. After a commit no row is left as valid, because those became
  // `created`.
  const summary = {
    validRows: count('valid'),
    createdRows: count('created'),
    skippedRows: count('skipped'),
    invalidRows: count('invalid'),
    totalRows: rows.length,
  }
  return { rows, summary }
}

/** The result that each row of the file and each typed one would have. Stores nothing. */
export async function previewOnboarding(
  platform: Platform,
  visit: PortalCaller,
  body: Fields,
): Promise<BulkOnboardResult> {
  // The file comes first, so a typed row with an address from the file is the one that is skipped.
  const rows = [...rowsOfFile(body.text('csvText')), ...listOf(body.all.rows)]
  return resultOf(await judgeRows(platform, visit, rows))
}

/** Offers an account to somebody, with the mail in which they accept it. */
function offerAccount(
  platform: Platform,
  visit: PortalCaller,
  person: NonNullable<BulkOnboardVerdict['normalized']>,
) {
  const { records, clock } = platform
  logAction(platform, visit, {
    type: 'member',
    actionLabel: text('Member added'),
    targetName: person.name,
    summary: `${person.name}, ${person.email}`,
  })
  const { id } = addClientMember(platform, visit.agency.ownerId, person)
  // The time is stored before the mail goes out, and `offer` is the updated record.
  const offer = records.of(CLIENT_MEMBERS).update(id, { invitedAt: clock.isoNow() })
  openResets(platform).send(offer.email, { returnTo: '', isRoleInvite: false, offer })
}

/**
 * Checks every row again, offers accounts to the valid ones and mails them a link.
 * This runs in pieces, so that other requests aren't delayed. So `readVisit` checks each time
 * whether the caller may still add members, and rows that another request has added meanwhile are
 * skipped.
 */
export async function commitOnboarding(
  platform: Platform,
  readVisit: () => PortalCaller,
  body: Fields,
): Promise<BulkOnboardResult> {
  const asked = readVisit()
  const { agency } = asked
  const sent = listOf(body.all.rows)
  const judged = await judgeRows(platform, asked, sent)
  // Ends before the first member is created, so an error from `countInvitation` leaves no member
  // behind.
  for (const { status, email } of judged)
    if (status === 'valid') countInvitation(platform, agency.ownerId, email, { isListed: true })
  // A new set, because in the one of the first pass every valid address would already count as a
  // duplicate.
  const seen = new Set<string>()
  // Each piece is a transaction of its own, so an error in the third doesn't undo the ten rows
  // before it.
  const rows = await inPieces(sent, OFFERED_AT_ONCE, (piece, from) =>
    platform.records.transaction(() => {
      const visit = readVisit()
      return piece.map((row, place): BulkOnboardVerdict => {
        const verdict = judgeRow(platform, visit, recordOf(row), from + place, seen)
        if (verdict.status !== 'valid') return verdict
        offerAccount(platform, visit, verdict.normalized)
        return { ...verdict, status: 'created' }
      })
    }),
  )
  // Rows that weren't created turn into an empty list, which `flatMap` drops.
  const people = rows.flatMap(({ status, normalized }) => (status === 'created' && normalized) || [])
  if (people.length > 0)
    notifyAgency(
      platform,
      agency,
      'newMember',
      `New members at ${agency.name}`,
      people.map(({ name, email }) => `${name}, ${email}`).join('\n'),
    )
  // Read after the loop, so the new members are in the list already.
  return { ...resultOf(rows), members: await showMembers(platform, agency) }
}
