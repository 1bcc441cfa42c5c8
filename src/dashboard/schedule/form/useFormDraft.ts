import { useState } from 'react'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'

export interface Draft<Values> {
  values: Values
  /** The values as last saved; at first those with which the form was opened. */
  saved: Values
  /** Lays changes over the newest values, so that a late one, such as a finished upload, undoes nothing. */
  set: (changes: Partial<Values>) => void
  /** The same for a change that depends on those values. */
  update: (change: (values: Values) => Values) => void
  isChanged: boolean
  /** Says that these values are saved. */
  markSaved: (saved: Values) => void
  /** Goes on at once, or when the person agrees to lose the changes. */
  leave: (go: () => void) => Promise<void>
}

/** The values of a form. While they are not saved, every way out asks first. */
export function useFormDraft<Values extends object>(first: () => Values, onEdit?: () => void): Draft<Values> {
  const [saved, markSaved] = useState(first)
  const [values, setValues] = useState(saved)
  const isChanged = values !== saved && JSON.stringify(values) !== JSON.stringify(saved)
  const leave = useUnsavedWork(isChanged)

  const update = (change: (values: Values) => Values) => {
    setValues(change)
    onEdit?.()
  }
  const set = (changes: Partial<Values>) => update((before) => ({ ...before, ...changes }))
  return { values, saved, set, update, isChanged, markSaved, leave }
}

/** What a group of fields is given: the values that it shows, and the way to change them. */
export type FieldsProps<Values> = Pick<Draft<Values>, 'values' | 'set'>
