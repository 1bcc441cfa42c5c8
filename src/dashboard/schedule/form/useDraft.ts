import { useEffect, useState } from 'react'

export interface Draft<Values> {
  values: Values
  /** Lays changes over the newest values, so that a late one, such as a finished upload, undoes nothing. */
  set: (changes: Partial<Values>) => void
  /** The same for a change that depends on those values. */
  update: (change: (values: Values) => Values) => void
  isChanged: boolean
  /** Makes these values the ones that need no saving. */
  markSaved: (saved: Values) => void
}

/** The values of a form. While they are not saved, the browser asks before the page is left. */
export function useDraft<Values extends object>(first: () => Values, onEdit?: () => void): Draft<Values> {
  const [saved, markSaved] = useState(first)
  const [values, setValues] = useState(saved)
  const isChanged = values !== saved && JSON.stringify(values) !== JSON.stringify(saved)

  useEffect(() => {
    if (!isChanged) return undefined
    const ask = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', ask)
    return () => window.removeEventListener('beforeunload', ask)
  }, [isChanged])

  const update = (change: (values: Values) => Values) => {
    setValues(change)
    onEdit?.()
  }
  const set = (changes: Partial<Values>) => update((before) => ({ ...before, ...changes }))
  return { values, set, update, isChanged, markSaved }
}

/** What a group of fields is given: the values that it shows, and the way to change them. */
export type FieldsProps<Values> = Pick<Draft<Values>, 'values' | 'set'>
