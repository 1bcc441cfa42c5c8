import { fillBraceTemplate } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
/** Thrown by a route to refuse a request: people read the message, the page tells cases apart by the code. */
export class Refusal extends Error {
  readonly status: number
  /** Fields beside the message: `code`, `retryAfterSeconds`, … */
  readonly details: Readonly<Record<string, unknown>>

  constructor(status: number, message: string, details: Readonly<Record<string, unknown>> = {}) {
    super(message)
    this.status = status
    this.details = details
  }
}

/**
 * The arguments of a refusal with placeholders: `badRequest(...naming(text('Answer “{question}”.'),
 * { question }))`. The sentence and its values are also sent separately, so that the page can
 * translate them.
 */
export const naming = (
  sentence: string,
  vars: Readonly<Record<string, string | number>>,
  more: Readonly<Record<string, unknown>> = {},
) => [fillBraceTemplate(sentence, vars), { ...more, details: { text: sentence, vars } }] as const

export const badRequest = (message: string, details?: Record<string, unknown>) =>
  new Refusal(400, message, details)
export const notSignedIn = () => new Refusal(401, 'Please sign in to continue.')
export const forbidden = (message: string = text('You may not do this.')) => new Refusal(403, message)
/** Also for records that somebody may not know of. */
export const notFound = (message: string = text('This does not exist, or you have no access to it.')) =>
  new Refusal(404, message)
export const tooLarge = () => new Refusal(413, 'This is too large to be saved.')
export const noSpaceForMore = () =>
  new Refusal(413, text('There is no space for more of these. Delete some that you no longer need.'))
export const tooManyTries = (retryAfterSeconds: number, message: string, code: string) =>
  new Refusal(429, message, { code, retryAfterSeconds })
