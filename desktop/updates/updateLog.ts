/** What the updater says of a version; the feed may leave the number out. */
export interface UpdateInfo {
  version?: string
}

export const getUpdateVersionLabel = ({ version }: UpdateInfo): string =>
  version ? `version ${version}` : 'the latest version'

export function logUpdateError(context: string, error: unknown): void {
  console.warn(`[desktop:update] ${context}: ${error instanceof Error ? error.message : String(error)}`)
}

export const logUpdate = (line: string): void => console.info(`[desktop:update] ${line}`)

/** The updater's own lines, under the same tag. */
export const UPDATER_LOGGER = {
  info: (message?: unknown) => console.info('[desktop:update]', message),
  warn: (message?: unknown) => console.warn('[desktop:update]', message),
  error: (message?: unknown) => console.error('[desktop:update]', message),
  debug: (message: string) => console.debug('[desktop:update]', message),
}
