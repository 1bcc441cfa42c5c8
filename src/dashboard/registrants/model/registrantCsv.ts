import { parseNumberedCsv } from '@/lib/csv/readCsv'
import { toCsv } from '@/lib/csv/toCsv'
import { formatInUiLocale } from '@/lib/time/datePatterns'
import { fullNameOf, noteOf, type Registrant } from './registrant'

export interface ImportRow {
  firstName: string
  lastName: string
  email: string
  phone: string
  /** Its line in the file, counted from 1. */
  rowNumber: number
}

const EMAIL_HEADERS = ['email', 'email address', 'e-mail']

/** The people of a CSV text; none without an e-mail column. Rows without an address stay: the server judges them. */
export function parseRegistrantCsv(csv: string): ImportRow[] {
  const [head, ...rows] = parseNumberedCsv(csv)
  const headers = head?.cells.map((cell) => cell.toLowerCase()) ?? []
  if (!EMAIL_HEADERS.some((name) => headers.includes(name))) return []
  return rows.map(({ cells, line }) => {
    const read = (...names: string[]) => names.map((name) => cells[headers.indexOf(name)]).find(Boolean) ?? ''
    const [firstName, lastName] = [
      read('firstname', 'first name', 'first'),
      read('lastname', 'last name', 'last'),
    ]
    const [firstWord = '', ...otherWords] = read('name', 'full name').split(' ')
    const name =
      firstName || !firstWord
        ? { firstName, lastName }
        : { firstName: firstWord, lastName: otherWords.join(' ') }
    return {
      ...name,
      email: read(...EMAIL_HEADERS),
      phone: read('phone', 'phone number', 'mobile'),
      rowNumber: line,
    }
  })
}

/** A time as the exports write it, on this device's clock; empty for none. */
export const csvTime = (value: unknown): string => formatInUiLocale(value, 'yyyy-MM-dd HH:mm')

/** Registrants as the text of a CSV file. Whoever may only look gets it without the host's notes. */
export function registrantsCsv(
  registrants: readonly Registrant[],
  { withNotes }: { withNotes: boolean },
): string {
  const header = ['Name', 'Email', 'Phone', 'Status', 'Registered', 'Joined', 'Duration', 'Attended', 'Note']
  const rows = registrants.map((one) => [
    fullNameOf(one),
    one.email,
    one.phone,
    one.lifecycle_status || one.status,
    csvTime(one.registeredAt),
    csvTime(one.first_joined_at),
    one.total_duration_seconds ? `${Math.round(one.total_duration_seconds / 60)}m` : '',
    one.attended_live ? 'Yes' : 'No',
    noteOf(one),
  ])
  return toCsv([header, ...rows].map((row) => (withNotes ? row : row.slice(0, -1))))
}
