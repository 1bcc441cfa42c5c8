import type { FastifyRequest } from 'fastify'
import { forbidden } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { mayByRole } from '../entities/entityReach'
import { LIBRARY } from '../entities/entityRules'

/** The caller, who must be the account's owner or a colleague whose role manages elements. */
export function needLibraryUser({ callers }: Platform, request: FastifyRequest) {
  const caller = callers.need(request)
  if (!mayByRole(LIBRARY, caller, 'change')) throw forbidden()
  return caller
}
