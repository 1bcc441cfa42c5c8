const knownZones = new Map<string, string>()

/** The zone the browser reports; UTC when it reports none. */
export function getBrowserTimeZone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
  } catch {
    return 'UTC'
  }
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
