/*
 * Writes attendees as CSV text and names the file. Each column pairs a heading with the function
 * that reads its cell, so the heading row and the data rows come from one list and stay in step.
 * attendeesCsv puts the columns for answered questions after the fixed ones and hands everything
 * to toCsv. Facts that an attendee has no field for are read from its raw record.
 */
import { firstField } from '@protocol/fields'
import { csvTime } from '@/dashboard/registrants/model/registrantCsv'
import { englishStatusLabel } from '@/dashboard/registrants/model/statusLooks'
import { textField } from '@/lib/api/answers'
import { type CsvValue, toCsv } from '@/lib/csv/toCsv'
import type { EventAttendee } from './attendee'
import { answerText } from './attendeeList'

type Column = readonly [heading: string, read: (attendee: EventAttendee, index: number) => CsvValue]

const timeOrDash = (value: unknown) => csvTime(value) || '-'
const yesOrNo = (isSo: boolean) => (isSo ? 'Yes' : 'No')

const COLUMNS: readonly Column[] = [
  ['#', (_, index) => index + 1],
  ['Name', (one) => one.name],
  ['First Name', (one) => one.firstName],
  ['Last Name', (one) => one.lastName],
  ['Email', (one) => one.email],
  ['Phone', (one) => one.phone],
  ['Company', (one) => one.company],
  ['Registered At', (one) => timeOrDash(one.registeredAt)],
  ['Type', (one) => one.type],
  ['Status', (one) => englishStatusLabel(one.status)],
  ['Approval Status', ({ record }) => textField(record, 'approval_status', 'approvalStatus')],
  ['First Joined', ({ record }) => timeOrDash(firstField(record, 'first_joined_at', 'firstJoinedAt'))],
  ['Last Left', ({ record }) => timeOrDash(firstField(record, 'last_left_at', 'lastLeftAt'))],
  ['Duration Minutes', (one) => one.minutes],
  ['Rejoins', (one) => one.rejoins],
  ['Waiting Room Status', ({ record }) => textField(record, 'waiting_room_status', 'waitingRoomStatus')],
  ['Certificate Eligible', (one) => yesOrNo(one.isCertificateEligible)],
  ['Replay Eligible', (one) => yesOrNo(one.isReplayEligible)],
  ['Manual Override', (one) => yesOrNo(one.isOverridden)],
]

/** Attendees as the text of a CSV file, with a column for each question that one of them has answered. */
export function attendeesCsv(attendees: readonly EventAttendee[]): string {
  // Collected over all attendees, so that every row gets the same columns. Somebody who left a
  // question out gets an empty cell from answerText.
  const questions = [...new Set(attendees.flatMap(({ answers }) => Object.keys(answers)))]
  // concat makes a new array. COLUMNS is shared by all exports and must not grow with the
  // questions of one event.
  const columns = COLUMNS.concat(
    questions
      .toSorted((one, other) => one.localeCompare(other))
      .map((question): Column => [question, ({ answers }) => answerText(answers[question])]),
  )
  const rows = attendees.map((attendee, index) => columns.map(([, read]) => read(attendee, index)))
  return toCsv([columns.map(([heading]) => heading), ...rows])
}

/** The name of an event's export. */
export function attendeeCsvFileName(title: string): string {
  // "Spring Launch 2026!" becomes "spring-launch-2026". A title without a Latin letter or digit
  // has no match, and "webinar" stands in.
  const words = title.toLowerCase().match(/[a-z0-9]+/g) ?? ['webinar']
  return `${words.join('-')}-attendees.csv`
}
