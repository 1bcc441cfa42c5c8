import { parseNumberedCsv } from '@/lib/csv/readCsv'
import { toCsv } from '@/lib/csv/toCsv'
import { toLocalTimeText } from '@/lib/time/clockTexts'
import { answersOf, type AskedQuestion } from './answers'
import { fullNameOf, noteOf, type Registrant } from './registrant'

export interface ImportRow {
  firstName: string
  lastName: string
  email: string
  phone: string
  /** What became of their registration for another event, whose list this is. */
  status?: string
  /** Its row in the file, counted from 1. */
  rowNumber: number
}

/** The names of each column, in all languages of the interface. */
const EMAIL_HEADERS = ['email', 'email address', 'e-mail', 'correo electrónico', 'correo']
const LAST_NAME_HEADERS = ['lastname', 'last name', 'last', 'apellidos', 'apellido', 'sobrenome']
const FULL_NAME_HEADERS = ['name', 'full name', 'nombre completo', 'nome completo', 'nombre', 'nome']
const PHONE_HEADERS = ['phone', 'phone number', 'mobile', 'teléfono', 'telefone', 'celular']

/** The last name in a column that holds the full name, or only the last one beside a column of first names. */
const lastNameBeside = (firstName: string, name: string) =>
  name === firstName || name.startsWith(`${firstName} `) ? name.slice(firstName.length + 1) : name

/** Lists of members are often sorted by last names: "Eze, Bo". Mails greet people by their first name. */
function splitFullName(name: string): Pick<ImportRow, 'firstName' | 'lastName'> {
  const [firstWord = '', ...otherWords] = name.split(' ')
  const others = otherWords.join(' ')
  return firstWord.endsWith(',') && others
    ? { firstName: others, lastName: firstWord.slice(0, -1) }
    : { firstName: firstWord, lastName: others }
}

/** A column such as "Email consent" holds no address. */
const addressIn = (cells: readonly string[]) => cells.find((cell) => cell.includes('@')) ?? ''

/** The people of a CSV text; none without an email column. Rows without an address stay: the server judges them. */
export function parseRegistrantCsv(csv: string): ImportRow[] {
  const [head, ...rows] = parseNumberedCsv(csv)
  const headers = head?.cells.map((cell) => cell.toLowerCase()) ?? []
  // Address books write "E-mail Address" or "E-mail 1 - Value".
  const otherEmailHeaders = headers.filter((name) => name.startsWith('email') || name.startsWith('e-mail'))
  if (![...EMAIL_HEADERS, ...otherEmailHeaders].some((name) => headers.includes(name))) return []
  return rows.map(({ cells, line }) => {
    const read = (...names: string[]) => names.map((name) => cells[headers.indexOf(name)]).find(Boolean) ?? ''
    const lastName = read(...LAST_NAME_HEADERS)
    // "Nombre" and "nome" mean the first name if last names have a column, else the full name.
    const firstName = read('firstname', 'first name', 'first') || (lastName && read('nombre', 'nome'))
    const name = read(...FULL_NAME_HEADERS)
    const names =
      firstName || !name
        ? { firstName, lastName: lastName || lastNameBeside(firstName, name) }
        : splitFullName(name)
    return {
      ...names,
      email: read(...EMAIL_HEADERS) || addressIn(otherEmailHeaders.map((one) => read(one))),
      phone: read(...PHONE_HEADERS),
      status: read('status') || undefined,
      rowNumber: line,
    }
  })
}

/** A time as the exports write it, on this device's clock; empty for none. */
export const csvTime = (value: unknown): string => toLocalTimeText(value).replace('T', ' ')

interface CsvOptions {
  withNotes: boolean
  questions?: readonly AskedQuestion[]
}

/**
 * Registrants as the text of a CSV file, with a column at the end for each question that one of them has answered. Whoever
 * may only look gets it without the host's notes.
 */
export function registrantsCsv(
  registrants: readonly Registrant[],
  { withNotes, questions = [] }: CsvOptions,
): string {
  const answers = registrants.map((one) => answersOf(one, questions))
  const asked = new Map(answers.flat().map(({ id, label }) => [id, label]))
  const header = ['Name', 'Email', 'Phone', 'Status', 'Registered', 'Joined', 'Duration', 'Attended']
  const rows = registrants.map((one, index) => [
    fullNameOf(one),
    one.email,
    one.phone,
    one.lifecycle_status || one.status,
    csvTime(one.registeredAt),
    csvTime(one.first_joined_at),
    one.total_duration_seconds ? `${Math.round(one.total_duration_seconds / 60)}m` : '',
    one.attended_live ? 'Yes' : 'No',
    ...(withNotes ? [noteOf(one)] : []),
    ...[...asked.keys()].map((id) => answers[index]?.find((answer) => answer.id === id)?.value),
  ])
  return toCsv([[...header, ...(withNotes ? ['Note'] : []), ...asked.values()], ...rows])
}
