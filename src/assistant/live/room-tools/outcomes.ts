import { type AnyRecord, idText, isRecord, listOf, textOf } from '@protocol/fields'
import {
  fillBraceTemplate,
  type OxaActionResult,
  type OxaTemplate,
  type OxaValues,
} from '@protocol/oxa/tools'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { NamedRecord, StudioCapabilities } from './StudioCapabilities'

const POLL_MS = 150
const LONGEST_REASON = 200
const SUCCESS_FLAGS = ['ok', 'success', 'accepted', 'allowed']

/** The page as an action sees it. Each member is read when it is used, so it is current after a wait too. */
export interface OxaToolContext {
  readonly meeting: MeetingStateValue
  readonly studio: StudioCapabilities
  readonly selfId: string | null
}

export type OxaAnswer = OxaActionResult | Promise<OxaActionResult>
export type OxaHandler = (context: OxaToolContext, args: AnyRecord) => OxaAnswer
export type OxaHandlers = Readonly<Record<string, OxaHandler>>

type Data = NonNullable<OxaActionResult['data']>

export const oxaActionOk = (message: string, data?: Data): OxaActionResult => ({
  ok: true,
  message,
  ...(data && { data }),
})

export const oxaActionFailed = (message: string): OxaActionResult => ({ ok: false, message })

/** A success whose sentence readers can translate. */
export const oxaActionOkLine = (template: string, vars: OxaValues, extra: Data = {}): OxaActionResult =>
  oxaActionOk(fillBraceTemplate(template, vars), { ...extra, line: { text: template, vars } })

/** A failure whose sentence readers can translate. */
export const oxaActionFailedLine = (template: string, vars: OxaValues): OxaActionResult => ({
  ...oxaActionOkLine(template, vars),
  ok: false,
})

/** The reason in a reply that refuses; empty if it gives none. */
const readableFailureReason = ({ error, message, reason }: AnyRecord): string =>
  (textOf(error) || textOf(message) || textOf(reason)).replaceAll('_', ' ').slice(0, LONGEST_REASON)

export const messageOfError = (error: unknown): string => (error instanceof Error ? error.message : '')

/**
 * Waits for a request, and answers with a sentence about its outcome. A request that returns
 * nothing counts as done.
 */
export async function settleOxaOutcome(
  call: unknown,
  success: string | OxaTemplate,
  failure: string | OxaTemplate = text("That didn't go through."),
): Promise<OxaActionResult> {
  const failed = (reason = '') => {
    if (reason) return oxaActionFailed(reason)
    return typeof failure === 'string'
      ? oxaActionFailed(failure)
      : oxaActionFailedLine(failure.text, failure.vars)
  }
  try {
    const reply = await call
    if (reply === false || reply === null) return failed()
    if (isRecord(reply) && SUCCESS_FLAGS.some((flag) => reply[flag] === false))
      return failed(readableFailureReason(reply))
  } catch (error) {
    return failed(messageOfError(error))
  }
  return typeof success === 'string' ? oxaActionOk(success) : oxaActionOkLine(success.text, success.vars)
}

/** True as soon as the condition holds; false when it has not within the limit. */
export async function waitForCondition(holds: () => boolean, limitMs: number): Promise<boolean> {
  const givenUpAt = Date.now() + limitMs
  for (;;) {
    try {
      if (holds()) return true
    } catch {
      // What cannot be read yet does not hold yet.
    }
    if (Date.now() >= givenUpAt) return false
    await wait(POLL_MS)
  }
}

/**
 * The ids that the host approved, without repeats; null if the request names its target in words.
 */
export const approvedTargets = ({ targets }: AnyRecord): string[] | null =>
  Array.isArray(targets) ? [...new Set(listOf(targets).map(idText))] : null

export const idOfRecord = ({ id, _id }: NamedRecord): string => idText(id) || idText(_id)

/** The result of a look that found one target for the action. */
export const pinOxaTarget = (pin: Data['pin'], id: string): OxaActionResult =>
  id
    ? oxaActionOk('', { pin, targets: [id] })
    : oxaActionFailed(text("I couldn't pin down exactly which one that is, so I didn't ask."))
