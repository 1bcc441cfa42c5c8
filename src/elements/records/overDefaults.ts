import { numberOf, recordOf } from '@protocol/fields'

/** Lays a stored record over flat defaults. A field of another type takes its default; unknown fields stay. */
export function overDefaults<Fields extends object>(defaults: Fields, stored: unknown): Fields {
  const record = recordOf(stored)
  const known = Object.entries(defaults).map(([name, fallback]: [string, unknown]) => {
    const value = record[name]
    if (typeof fallback === 'number') return [name, numberOf(value, fallback)]
    return [name, typeof value === typeof fallback && value !== null ? value : fallback]
  })
  return { ...record, ...Object.fromEntries(known) } as Fields
}
