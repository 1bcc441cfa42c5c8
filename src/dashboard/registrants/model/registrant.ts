import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { textField } from '@/lib/api/answers'

/** One row of the host's list. Its email address is the key of every operation. */
export interface Registrant {
  id?: string
  firstName?: string
  lastName?: string
  /** Without one the row can be neither selected nor acted on. */
  email?: string
  phone?: string
  status?: string
  lifecycle_status?: string
  approval_status?: string
  registeredAt?: string
  registrationVersion?: number
  first_joined_at?: string
  total_duration_seconds?: number
  attended_live?: boolean
  customFields?: AnyRecord
  confirmation_email_status?: string
  confirmation_email_reason?: string
  /** Set while the row shows a status that the server has not confirmed: the token of that change. */
  optimisticMark?: number
  optimisticFrom?: string
}

export type RegistrantGroup = 'waiting' | 'in' | 'declined' | 'cancelled' | 'other'

const STATUSES_BY_GROUP = {
  waiting: ['pending_approval', 'pending', 'waitlisted'],
  in: [
    'registered',
    'approved',
    'in_waiting_room',
    'active',
    'left',
    'attended',
    'partial_attendance',
    'no_show',
    'replay_viewer',
  ],
  declined: ['rejected', 'declined', 'removed'],
  cancelled: ['cancelled'],
}

/** The status of a registration, from whichever field the server words it in. */
export function registrationStatus(registration: object): string {
  const read = (...names: string[]) =>
    textField(recordOf(registration), ...names)
      .trim()
      .toLowerCase()
  const status = read('status', 'lifecycle_status', 'attendance_rollup_status')
  const approval = read('approval_status', 'approvalStatus')
  if ((status || approval) === 'pending') return 'pending_approval'
  if (status) return status === 'canceled' ? 'cancelled' : status
  return ['rejected', 'waitlisted', 'cancelled'].includes(approval) ? approval : 'registered'
}

/** What a status means for the host: waits for a seat, has one, or was turned away before or after having one. */
export function groupOfStatus(status: string): RegistrantGroup {
  const found = Object.entries(STATUSES_BY_GROUP).find(([, statuses]) => statuses.includes(status))
  return (found?.[0] as RegistrantGroup | undefined) ?? 'other'
}

/** The status that turning somebody away will give; null when it leaves them as they are. */
export function turnedAwayStatus(group: RegistrantGroup): string | null {
  if (group === 'waiting') return 'rejected'
  return group === 'in' ? 'cancelled' : null
}

/** The key of a person in selections and maps; empty without an address. */
export const emailKeyOf = ({ email }: { email?: string }): string => textOf(email).trim().toLowerCase()

/** First and last name; empty without either. */
export const fullNameOf = ({ firstName, lastName }: Registrant): string =>
  `${textOf(firstName)} ${textOf(lastName)}`.trim()

/** What a sentence calls somebody: their name, else their address. */
export const displayNameOf = (registrant: Registrant): string =>
  fullNameOf(registrant) || textOf(registrant.email)

/** The host's private note. */
export const noteOf = ({ customFields }: Registrant): string => textOf(customFields?.host_note)
