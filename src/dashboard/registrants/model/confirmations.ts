import { text, translate } from '@/lib/language/translate'
import type { RegistrantGroup } from './registrant'

/** What the host reads before turning people away or removing them: who is mailed, whose seat is freed. */

export interface Consequences {
  /** The label of the button that asks, and of the one that confirms. */
  label: string
  title: string
  description: string
  cancelLabel?: string
}

export interface SelectionCounts {
  waiting: number
  in: number
  /** Turned away already. */
  other: number
  /** Selected, but not on the page that is shown. */
  hidden: number
}

const MANUAL = {
  decline: text('Deny'),
  both: text('Deny / cancel'),
  oneTitle: text('Deny this registration?'),
  waitingTitle: text('Deny {count} registrations?'),
  bothTitle: text('Deny or cancel {count} registrations?'),
  oneWaiting: text("{who} will be declined and emailed that you weren't able to approve them."),
  waiting: text("{count} waiting will be declined and emailed that you weren't able to approve them."),
  later: text('They stay on your list, and you can approve them again later.'),
}

const AUTO: Record<keyof typeof MANUAL, string> = {
  decline: text('Decline'),
  both: text('Decline / cancel'),
  oneTitle: text('Decline this registration?'),
  waitingTitle: text('Decline {count} registrations?'),
  bothTitle: text('Decline or cancel {count} registrations?'),
  oneWaiting: text("{who} will be declined and emailed that you weren't able to offer them a seat."),
  waiting: text("{count} waiting will be declined and emailed that you weren't able to offer them a seat."),
  later: text('They stay on your list, and you can register them again later.'),
}

const HIDDEN = text('Includes {count} not shown on this page.')

const counted = (sentence: string, count: number, one = sentence) =>
  count > 0 ? translate(count === 1 ? one : sentence, { count }) : ''
const joined = (...sentences: string[]) => sentences.filter(Boolean).join(' ')

/** The label of the button that gives a seat to somebody in this status. */
export function approveLabel(status: string, group: RegistrantGroup, isManual: boolean): string {
  if (group !== 'waiting') return translate(isManual ? 'Re-approve' : 'Register again')
  if (isManual) return translate('Approve')
  return translate(status === 'waitlisted' ? 'Promote from waitlist' : 'Register{#others}')
}

export function turnAwayConsequences(who: string, group: RegistrantGroup, isManual: boolean): Consequences {
  const words = isManual ? MANUAL : AUTO
  if (group === 'waiting') {
    return {
      label: translate(words.decline),
      title: translate(words.oneTitle),
      description: joined(translate(words.oneWaiting, { who }), translate(words.later)),
    }
  }
  const effect = translate(
    '{who} will have their registration cancelled: their seat is freed, their join link stops working, and they are emailed.',
    { who },
  )
  return {
    label: translate('Cancel registration'),
    title: translate('Cancel this registration?'),
    description: joined(effect, translate(words.later)),
    cancelLabel: translate('Keep registration'),
  }
}

export function removalConsequences(who: string, group: RegistrantGroup): Consequences {
  const effect = translate(
    '{who} is deleted from your list, as if they never registered. They can register again, or you can add them again.',
    { who },
  )
  const told =
    group === 'in'
      ? translate(
          'Their seat is freed and their join link stops working, but they are not emailed. If they should be told, use Cancel registration instead.',
        )
      : translate(
          "Nobody is emailed. If they open their old link, it says their registration isn't on your list and invites them to register again.",
        )
  return {
    label: translate('Remove'),
    title: translate('Remove from your list?'),
    description: joined(effect, told),
  }
}

export function bulkTurnAwayConsequences(counts: SelectionCounts, isManual: boolean): Consequences {
  const words = isManual ? MANUAL : AUTO
  const count = counts.waiting + counts.in
  const description = joined(
    counted(words.waiting, counts.waiting),
    counted(
      text(
        '{count} registered will have their registration cancelled: their seats are freed, their join links stop working, and they are emailed.',
      ),
      counts.in,
      text(
        '1 registered will have their registration cancelled: their seat is freed, their join link stops working, and they are emailed.',
      ),
    ),
    translate(words.later),
    counted(text('{count} already turned away will be left as they are.'), counts.other),
    counted(HIDDEN, counts.hidden),
  )
  const asked = (label: string, title: string) => ({
    label: translate(label),
    title: translate(title, { count }),
    description,
    cancelLabel: translate('Keep registrations'),
  })
  if (count > 0 && counts.in === 0)
    return asked(words.decline, count === 1 ? words.oneTitle : words.waitingTitle)
  if (count > 0 && counts.waiting === 0)
    return asked(
      text('Cancel registrations'),
      count === 1 ? text('Cancel this registration?') : text('Cancel {count} registrations?'),
    )
  return asked(words.both, words.bothTitle)
}

export function bulkRemovalConsequences(counts: SelectionCounts): Consequences {
  const count = counts.waiting + counts.in + counts.other
  return {
    label: translate('Remove'),
    title: translate('Remove {count} from your list?', { count }),
    description: joined(
      counted(
        text(
          '{count} entries are deleted from your list. Nobody is emailed. They can register again, or you can add them again.',
        ),
        count,
        text(
          '1 entry is deleted from your list. Nobody is emailed. They can register again, or you can add them again.',
        ),
      ),
      counted(
        text(
          '{count} of them are registered: their seats are freed and their join links stop working without an email. To tell them, use Cancel registrations instead.',
        ),
        counts.in,
        text(
          '1 of them is registered: their seat is freed and their join link stops working without an email. To tell them, use Cancel registrations instead.',
        ),
      ),
      counted(HIDDEN, counts.hidden),
    ),
  }
}
