import { useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { useFormDraft } from '@/dashboard/schedule/form/useFormDraft'
import type { BrandKit } from '@/stage/rules/branding/brandKit'
import { editableKit } from '../kitRecords'
import { withValue } from './kitRules'

/**
 * The kit being edited. A newer stored copy replaces it only while it has no unsaved changes. The
 * values that a new kit starts with count as unsaved.
 */
export function useKitForm(stored: AnyRecord, isNew = false) {
  const {
    values: kit,
    saved,
    set,
    update,
    isChanged,
    markSaved,
  } = useFormDraft(() => editableKit(isNew ? undefined : stored))
  const [taken, setTaken] = useState(isNew ? null : stored)
  if (stored !== taken) {
    setTaken(stored)
    if (!isChanged) {
      set(editableKit(stored))
      if (!isNew) markSaved(editableKit(stored))
    }
  }
  const setValue = (path: string, value: unknown) => update((now: BrandKit) => withValue(now, path, value))
  return { kit, saved, setValue, isChanged, markSaved }
}

/** What a group of controls needs of the form. */
export type KitForm = Pick<ReturnType<typeof useKitForm>, 'kit' | 'setValue'>
