/** Reads a JSON record that may be damaged; one that is no record reads as an empty one. */
export function readJsonRecord(source: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(source)
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}
