/* oxlint-disable no-console -- the one place of the page that writes to the console */

const silent = (..._details: unknown[]): void => {}

/**
 * The page's one way to log. The first argument starts with a tag in brackets ("[AudioSession] …:"), an error's
 * message follows it. Never pass secrets. Only warnings and errors reach the console.
 */
export const logger = {
  debug: silent,
  info: silent,
  warn: (...details: unknown[]): void => console.warn('[WARN]', ...details),
  error: (...details: unknown[]): void => console.error('[ERROR]', ...details),
}
