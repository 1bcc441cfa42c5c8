import { text, type TranslationValues } from '@/lib/language/translate'

export interface HostCommandResult {
  ok?: boolean
  code?: string
  /** An English sentence; `messageVars` fills it. */
  message?: string
  messageVars?: TranslationValues
  /** Nobody knows whether the room carried it out. */
  uncertain?: boolean
  count?: number
}

export const COMMAND_NOT_IN_TIME: HostCommandResult = {
  ok: false,
  code: 'not_in_time',
  message: text("That didn't happen in time. Press again."),
}

const ALREADY_LEFT_CODES: ReadonlySet<unknown> = new Set(['guest_not_waiting', 'no_guests_waiting'])

/** Whether a decision failed only because nobody is left whom it is about. */
export const hasAlreadyLeft = ({ code }: HostCommandResult): boolean => ALREADY_LEFT_CODES.has(code)
