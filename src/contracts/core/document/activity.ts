import { cutText } from '@protocol/fields'
import { text } from '@/lib/language/text'

/** What the log of a sent copy says. It is kept in English, and shown in the reader's language. */
const SENTENCES = {
  sent: text('Sent by {value}.'),
  invited: text('Invitation queued for {value}.'),
  signed: text('{value} signed.'),
  signedLast: text('{value} signed, which completes the contract.'),
  proposed: text('{value} proposed a change.'),
  dismissed: text('A proposal was dismissed.'),
  amended: text('The amendments were updated. Everyone must sign revision {value}.'),
  edited: text('The contract was edited and is now revision {value}.'),
  renewed: text('New signing links replaced the earlier ones.'),
  emailAdded: text('An email address was added for {value}.'),
  linkRequested: text('{value} asked for a new link.'),
  deleted: text('The copy was deleted.'),
  finished: text('The signed PDF is ready.'),
  notFinished: text('The signed PDF could not be made.'),
  signedCopySent: text('The signed PDF was sent to {value}.'),
} as const

export type ActivityKind = keyof typeof SENTENCES

const PLACE = '{value}'
const MAX_VALUE_LENGTH = 120

export const writeActivity = (kind: ActivityKind, value: string | number = ''): string =>
  SENTENCES[kind].replace(PLACE, () => cutText(String(value), MAX_VALUE_LENGTH))

/** A line of the log, translated. One that is not among these sentences stays as it is. */
export function translateActivity(
  t: (sentence: string, values: { value: string }) => string,
  line: string,
): string {
  for (const sentence of Object.values(SENTENCES)) {
    const [start = '', end] = sentence.split(PLACE)
    if (end === undefined ? line === start : line.startsWith(start) && line.endsWith(end))
      return t(sentence, {
        value: end === undefined ? '' : line.slice(start.length, line.length - end.length),
      })
  }
  return line
}
