import { logger } from './logger'

/** Whether the server has answered, and said no. */
export function isRefusal(error: unknown): boolean {
  const status = Number((error as { status?: unknown } | null)?.status ?? 0)
  return status >= 400 && status < 500
}

/** Logs what failed. A refusal is one of the answers to be expected, and no more than a warning. */
export function logFailure(what: string, error: unknown): void {
  logger[isRefusal(error) ? 'warn' : 'error'](what, error)
}
