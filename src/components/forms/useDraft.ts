import { useState } from 'react'
import { changedFields } from './changedFields'
import { useUnsavedWork } from './useUnsavedWork'

/** The values of a form that edits a record. */
export interface Draft<Values> {
  /** The record's values with the edits laid over them. */
  readonly values: Values
  /** The edits that differ from the record: what a save has to send. */
  readonly changes: Partial<Values>
  readonly isChanged: boolean
  readonly edit: (changes: Partial<Values>) => void
  /** After a save: the sent fields follow the record again, unless they were edited further meanwhile. */
  readonly settle: (sent: Partial<Values>) => void
  readonly discard: () => void
}

/**
 * Edits of a record that may change at any time: only untouched fields follow it. Values are
 * compared with `===`. While there are unsaved edits, every way out asks first, except for
 * switches, which are quickly set again.
 */
export function useDraft<Values extends object>(saved: Values): Draft<Values> {
  const [edits, setEdits] = useState<Partial<Values>>({})
  const changes = changedFields(edits, saved)
  useUnsavedWork(Object.values(changes).some((value) => typeof value !== 'boolean'))
  return {
    values: { ...saved, ...edits },
    changes,
    isChanged: Object.keys(changes).length > 0,
    edit: (more) => setEdits((before) => ({ ...before, ...more })),
    settle: (sent) => setEdits((before) => changedFields(before, sent)),
    discard: () => setEdits({}),
  }
}
