/*
 * Turns a raw notification record into one fixed shape and derives from it what the list shows.
 * readNotification comes first; the body text is made from its result, and the link it read is
 * what targetOf sorts into a path, an address or nothing.
 */
import { listOf, numberOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { textField } from '@/lib/api/answers'
import type { Translate } from '@/lib/language/translate'
import { sanitizeReturnPath } from '@/lib/links/returnPath'
import { safeLink } from '@/lib/safety/safeLink'

/** A recipient whose event reminder did not arrive. */
export interface ReminderFailure {
  name: string
  email: string
  reason: string
  /**
   * One such failure in a report is enough to add the advice about "Registrants" to the text.
   */
  isRejected: boolean
}

/** A record of the entity `Notification`, read once. */
export function readNotification(record: AnyRecord) {
  const report = recordOf(record.metadata)
  // Some fields are looked up under several names. Date.parse gives NaN for a date it cannot read,
  // and the fallback turns that into 0, so createdMs is a number in either case.
  return {
    id: textField(record, 'id', '_id'),
    type: textOf(record.type),
    title: textOf(record.title),
    message: textOf(record.message),
    isRead: Boolean(record.read),
    link: textField(record, 'actionUrl', 'action_url', 'link'),
    createdMs: Date.parse(textField(record, 'createdAt', 'created_date')) || 0,
    /** The counts of a report on event reminders; without fields for every other notification. */
    report,
    failures: listOf(report.reminderFailures)
      .map(recordOf)
      .map((failure): ReminderFailure => ({
        name: textOf(failure.name),
        email: textOf(failure.email),
        reason: textOf(failure.reason),
        isRejected: Boolean(failure.recipientRejected),
      })),
  }
}

export type Notification = ReturnType<typeof readNotification>

/** Where a notification's link leads: a path of this application, another site, or nowhere when it is unsafe. */
export function targetOf(link: string): { path: string } | { address: string } | null {
  // The path is tried first, since it can open without leaving the page. "//elsewhere.example/a"
  // is refused here and becomes an address below; "javascript:alert(1)" fails both checks and
  // gives null.
  const path = sanitizeReturnPath(link)
  if (path) return { path }
  const address = safeLink(link)
  return address ? { address } : null
}

/** The body of a notification; for a report on reminders, sentences made from its counts. */
export function formatReminderNotificationText(
  { message, report, failures }: Notification,
  t: Translate,
): string {
  const event = textOf(report.reminderTitle)
  // The reminder's title is what marks a report. Any other notification shows its own message.
  if (!event) return message && t(message)
  // Gives false for a count of zero, which the filter at the end drops. The plural sentence
  // arrives already translated with its {count} still in it, so the number is put in here.
  const counted = (field: string, one: string, several: string) => {
    const count = numberOf(report[field])
    return count > 0 && (count === 1 ? one : several.replace('{count}', String(count)))
  }
  const accepted = numberOf(report.accepted)
  const sent =
    accepted === 1
      ? t('{event} — 1 reminder sent.', { event })
      : t('{event} — {count} reminders sent.', { event, count: accepted })
  const captured = counted(
    'captured',
    t('1 reminder saved for staging tests.'),
    t('{count} reminders saved for staging tests.'),
  )
  // For sentences that read the same for one and for several: a count of 1 gives "1 could not be
  // sent."
  const always = (field: string, sentence: string) =>
    counted(field, sentence.replace('{count}', '1'), sentence)

  // A cancelled report leaves out the delayed reminders and the settings advice, because nothing
  // will be retried.
  const rest = report.reminderCancelled
    ? [
        counted('failed', t('1 reminder was not delivered.'), t('{count} reminders were not delivered.')),
        t(textOf(report.reminderDetail)) || t('This reminder is no longer needed.'),
      ]
    : [
        always('failed', t('{count} could not be sent.')),
        always('pending', t('{count} delayed. We will retry only the delayed reminders automatically.')),
        counted(
          'settings',
          t('1 reminder needs your email settings checked. We will retry automatically.'),
          t('{count} reminders need your email settings checked. We will retry automatically.'),
        ),
        failures.some(({ isRejected }) => isRejected) &&
          t(
            'In Registrants, remove the bad address and add the attendee with their correct email. Use Resend confirmation if they still need their join link.',
          ),
      ]
  // With nothing accepted but two captured, "0 reminders sent" would mislead, so the title alone
  // leads: "Tour — 2 reminders saved for staging tests."
  return [accepted === 0 && captured ? `${event} —` : sent, captured, ...rest].filter(Boolean).join(' ')
}
