import { existsSync } from 'node:fs'
import { basename, isAbsolute, join, parse, relative, resolve } from 'node:path'

const FALLBACK_NAME = 'halvo-download'
const LONGEST_NAME = 180
const MAX_ALTERNATIVES = 999
const WINDOWS_RESERVED_NAMES = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\..*)?$/i
// oxlint-disable-next-line no-control-regex
const UNSAFE_CHARACTERS = /[\u0000-\u001f\u007f<>:"/\\|?*]/g

/** Pages and servers suggest names; this makes one that every system takes and that stays in its folder. */
export function sanitizeDownloadFilename(filename: string | null | undefined): string {
  const name = basename(filename ?? '')
    .replace(UNSAFE_CHARACTERS, '_')
    .replace(/[. ]+$/, '')
    .trim()
  if (name === '' || WINDOWS_RESERVED_NAMES.test(name)) return FALLBACK_NAME
  if (name.length <= LONGEST_NAME) return name
  // Without its ending the file would not open at a double click.
  const ending = /\.\w{1,10}$/.exec(name)?.[0] ?? ''
  return name.slice(0, LONGEST_NAME - ending.length) + ending
}

/** A path that no file has yet, and no running download either. */
export function uniqueDownloadPath(
  downloadsDir: string,
  filename: string,
  { isRunning, now }: { isRunning: (path: string) => boolean; now: () => number },
): string {
  const folder = resolve(downloadsDir)
  const { name, ext } = parse(filename)
  const isTaken = (path: string) => isRunning(path) || existsSync(path)
  let path = join(folder, filename)
  for (let number = 1; number <= MAX_ALTERNATIVES && isTaken(path); number += 1) {
    path = join(folder, `${name}-${number}${ext}`)
  }
  if (isTaken(path)) path = join(folder, `${name}-${now()}${ext}`)
  const way = relative(folder, path)
  return way.startsWith('..') || isAbsolute(way) ? join(folder, FALLBACK_NAME) : path
}
