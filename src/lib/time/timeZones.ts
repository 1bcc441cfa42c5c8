const knownZones = new Map<string, string>()

/** The browser's zone by a name known everywhere: it may report a bare offset or "Etc/Unknown". */
export function getBrowserTimeZone(): string {
  const reported = new Intl.DateTimeFormat().resolvedOptions().timeZone
  const [, sign, hours] = /^([+-])0?(\d+):00$/.exec(reported) ?? []
  // In these names the sign is reversed: "Etc/GMT-2" is two hours ahead of GMT.
  return resolveTimeZoneName(sign ? `Etc/GMT${sign === '+' ? '-' : '+'}${hours}` : reported) ?? 'UTC'
}

/** The viewer's own zone, for times said to be "your time". */
export const getViewerTimeZone = getBrowserTimeZone

/** The platform's own spelling of a zone name; undefined for anything it doesn't know as a place or "UTC". */
export function resolveTimeZoneName(name: unknown): string | undefined {
  if (typeof name !== 'string' || !/^[a-z]/i.test(name.trim())) return undefined
  try {
    const timeZone = name.trim().toLowerCase()
    const zone =
      knownZones.get(timeZone) ?? new Intl.DateTimeFormat('en-US', { timeZone }).resolvedOptions().timeZone
    knownZones.set(timeZone, zone)
    return zone
  } catch {
    return undefined
  }
}

/** The zone when it can be used, else the fallback. */
export function normalizeTimeZone(zone: unknown, fallback: string): string {
  return resolveTimeZoneName(zone) ? String(zone).trim() : fallback
}
