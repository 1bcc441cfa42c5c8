import { isFinalRefusal } from '../api/ApiError'
import { logger } from './logger'

/** Logs what failed. A refusal is one of the answers to be expected, and no more than a warning. */
export function logFailure(what: string, error: unknown): void {
  logger[isFinalRefusal(error) ? 'warn' : 'error'](what, error)
}
