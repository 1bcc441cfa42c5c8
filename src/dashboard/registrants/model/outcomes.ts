import type { RegistrantAction, RegistrantOutcome } from '@protocol/registrants'
import { text, translate } from '@/lib/language/translate'
import { type SessionNoun, wordingFor } from '@/public/model/page/sessionNoun'

export interface RegistrantActionResult {
  /** False when the server refused the whole request. */
  success?: boolean
  /** A number for bulk actions, the addresses for a message. */
  failed?: number | readonly string[]
  message?: string
  queued?: boolean
  result?: RegistrantOutcome
  results?: readonly RegistrantOutcome[]
}

/** One line under a notice: a person with what happened to them, or a plain text. */
interface NoticeLine {
  text: string
  status?: string
  /** Set if no mail has brought the person their join link: the host can copy it then. */
  linkFor?: RegistrantOutcome
}

/** How an operation went, in translated words. */
export interface Notice {
  type: 'success' | 'notice' | 'error'
  text: string
  /** "after-dialog": once the confirmation has closed, which holds the focus until then. */
  focus?: boolean | 'after-dialog'
  details?: readonly NoticeLine[]
}

/** The outcomes of a single or a bulk answer. */
export const outcomesOf = ({ results, result }: RegistrantActionResult): readonly RegistrantOutcome[] =>
  results ?? (result ? [result] : [])

/** The answers to the parts of one long list, as one. If some say that they have missed people, their message counts. */
export function joinAnswers(answers: readonly RegistrantActionResult[]): RegistrantActionResult {
  const telling = answers.find((one) => outcomesOf(one).some(({ outcome }) => outcome !== 'resent'))
  return {
    success: answers.every(({ success }) => success !== false),
    failed: answers.reduce((sum, { failed }) => sum + Number(failed ?? 0), 0),
    results: answers.flatMap(outcomesOf),
    message: (telling ?? answers[0])?.message,
  }
}

/** Whether the person's join link has stopped working. */
export const isTerminal = ({ outcome }: RegistrantOutcome): boolean =>
  ['declined', 'cancelled', 'removed'].includes(outcome)

const lacksMail = ({ outcome, emailed }: RegistrantOutcome) =>
  ['approved', 'declined', 'cancelled'].includes(outcome) && emailed !== true

const SENTENCES: Record<string, string | undefined> = {
  approved: text('Approved'),
  registered: text('Registered'),
  declined: text('Declined'),
  cancelled: text('Cancelled, their seat is freed'),
  removed: text('Removed, not emailed'),
  waitlisted: text('On the waitlist: every seat is taken'),
  no_seat: text('No seat left'),
  not_found: text('No longer on your list'),
  skipped: text('Left as it was'),
  failed: text("Couldn't be changed"),
}

/** What happened to somebody, and whether they were told. */
function describeOutcome(outcome: RegistrantOutcome, isManual: boolean): string {
  const kind = outcome.outcome === 'approved' && !isManual ? 'registered' : outcome.outcome
  const what = translate(outcome.message || SENTENCES[kind] || kind)
  if (outcome.emailed === 'retrying')
    return translate('{what}. Email delayed, retrying automatically', { what })
  if (lacksMail(outcome)) return translate('{what}. Not emailed', { what })
  if (!outcome.emailed) return what
  // This doesn't mention a join link: after the event, the mail holds a link to the replay.
  return translate('{what}. Told by email', { what })
}

const lineOf = (outcome: RegistrantOutcome, isManual: boolean): NoticeLine => ({
  text: outcome.name ? `${outcome.name} (${outcome.email})` : outcome.email,
  status: describeOutcome(outcome, isManual),
  linkFor: outcome.outcome === 'approved' && lacksMail(outcome) ? outcome : undefined,
})

const hasFailed = ({ success, failed }: RegistrantActionResult) => success === false || Number(failed) > 0

/** The notice after an operation on one person. `defaultText` is translated already. */
export function singleNotice(answer: RegistrantActionResult, defaultText: string, isManual: boolean): Notice {
  const { result, message, queued } = answer
  const words = message ? translate(message) : defaultText
  if (hasFailed(answer)) return { type: 'error', text: words }
  return {
    type: queued || (result && lacksMail(result)) ? 'notice' : 'success',
    text: words,
    details: result && SENTENCES[result.outcome] ? [lineOf(result, isManual)] : undefined,
  }
}

function resendNotice(answer: RegistrantActionResult): Notice {
  const missed = outcomesOf(answer).filter(({ outcome }) => outcome === 'skipped' || outcome === 'failed')
  return {
    type: hasFailed(answer) ? 'error' : 'success',
    text: translate(answer.message || 'Done'),
    details: missed.map(({ email, message = '' }) => ({ text: `${email}: ${translate(message)}` })),
  }
}

const DONE_TEXTS = {
  approve: text('{approved} approved'),
  turn_away: text('{done} turned away'),
  remove: text('{removed} removed'),
}

/** The notice after a bulk action: the sums, then a line for every person. */
export function bulkNotice(
  action: RegistrantAction,
  answer: RegistrantActionResult,
  isManual: boolean,
  noun: SessionNoun = 'webinar',
): Notice {
  if (action === 'resend') return resendNotice(answer)
  const outcomes = outcomesOf(answer)
  const count = (...kinds: string[]) => outcomes.filter(({ outcome }) => kinds.includes(outcome)).length
  const isApproval = action === 'approve'
  const noSeat = isApproval ? count('no_seat') : 0
  const untold = outcomes.filter(lacksMail)
  const delayed = untold.filter(({ emailed }) => emailed === 'retrying').length
  const notMailed = untold.length - delayed
  const copyHint =
    notMailed === 1
      ? text('{count} not emailed: copy their join link below')
      : text('{count} not emailed: copy their join links below')
  const fullText = isManual
    ? text('{count} not approved: the webinar is full')
    : text('{count} not registered: the webinar is full')
  const sums = {
    approved: count('approved'),
    done: count('declined', 'cancelled'),
    removed: count('removed'),
  }
  const parts = [
    translate(isApproval && !isManual ? text('{approved} registered') : DONE_TEXTS[action], sums),
    noSeat > 0 && translate(wordingFor(noun)(fullText), { count: noSeat }),
    notMailed > 0 && translate(isApproval ? copyHint : text('{count} not emailed'), { count: notMailed }),
    delayed === 1 && translate('1 email delayed, retrying automatically'),
    delayed > 1 && translate('{count} emails delayed, retrying automatically', { count: delayed }),
  ]
  const calmType = untold.length > 0 ? 'notice' : 'success'
  return {
    type: noSeat > 0 || count('failed') > 0 ? 'error' : calmType,
    text: parts.filter(Boolean).join(' · '),
    details: outcomes.map((outcome) => lineOf(outcome, isManual)),
  }
}
