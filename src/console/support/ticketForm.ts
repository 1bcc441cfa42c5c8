/*
 * Holds the wording and the rules of the ticket form. Typed text is first judged by the validator,
 * which returns a sentence per faulty field and an empty object when all is well, and is then
 * trimmed for sending. Judging does not change the form, so the caller has to trim it separately.
 * The labels are stored untranslated and are translated where they are shown.
 */
import { TICKET_LENGTHS, type TicketCategory, type TicketStatus } from '@protocol/support'
import { text, translate } from '@/lib/language/translate'

export const TICKET_CATEGORY_LABELS: Readonly<Record<TicketCategory, string>> = {
  technical: text('Technical issue'),
  account: text('Account or access'),
  billing: text('Billing'),
  feature: text('Feature request'),
  other: text('Other'),
}

export const TICKET_STATUS_LABELS: Readonly<Record<TicketStatus, string>> = {
  open: text('Received'),
  in_progress: text('In progress'),
  resolved: text('Resolved'),
  closed: text('Closed'),
}

/** What was typed. */
export interface TicketForm {
  /**
   * A plain string rather than a known category, since it is empty until one is chosen.
   */
  category: string
  subject: string
  description: string
}

/**
 * One shared object, used as the starting state and for resetting, so forms must be copied and not
 * changed in place.
 */
export const EMPTY_TICKET: TicketForm = { category: '', subject: '', description: '' }

export type TicketErrors = Partial<Record<keyof TicketForm, string>>

/**
 * Templates whose {min} and {max} are filled in with the limits during validation, so a changed
 * limit needs no new wording.
 */
const LENGTH_FAULTS = {
  subject: {
    empty: text('Subject is required.'),
    short: text('Subject must be at least {min} characters.'),
    long: text('Subject must be under {max} characters.'),
  },
  description: {
    empty: text('Description is required.'),
    short: text('Description must be at least {min} characters.'),
    long: text('Description must be under {max} characters.'),
  },
}

/** A sentence for each field that cannot be sent as it is. */
export function validateTicketFields(form: TicketForm): TicketErrors {
  const errors: TicketErrors = form.category ? {} : { category: translate('Category is required.') }
  for (const field of ['subject', 'description'] as const) {
    const { min, max } = TICKET_LENGTHS[field]
    const { empty, short, long } = LENGTH_FAULTS[field]
    const { length } = form[field].trim()
    // The minimum is measured on trimmed text, the maximum on the text as typed. With limits of 5
    // and 150, three spaces count as empty and " Hi " as too short, while a space before 150
    // letters makes 151 and is too long.
    if (length < min) errors[field] = translate(length === 0 ? empty : short, { min })
    else if (form[field].length > max) errors[field] = translate(long, { max })
  }
  return errors
}

/** The form as it is sent. */
export const trimTicketForm = ({ category, subject, description }: TicketForm): TicketForm => ({
  category,
  subject: subject.trim(),
  description: description.trim(),
})
