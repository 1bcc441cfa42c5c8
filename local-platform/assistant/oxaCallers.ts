import type { FastifyRequest } from 'fastify'
import type { Caller } from '../accounts/users/callers'
import { Refusal } from '../ground/refusal'
import type { Platform } from '../platform'

/** The signed-in caller, when their account has the assistant. */
export function needOxaCaller({ callers }: Platform, request: FastifyRequest): Caller {
  const caller = callers.need(request)
  if (caller.user.oxa === false) throw new Refusal(403, 'Oxa is switched off right now.', { code: 'OXA_OFF' })
  return caller
}

/** The form of all her answers, except streamed ones. */
export const answered = (data: unknown) => ({ success: true, data })
