import type { AnyRecord } from '@protocol/fields'
import { useState } from 'react'
import { useDraft } from '@/dashboard/schedule/form/useDraft'
import type { BrandKit } from '@/stage/rules/branding/brandKit'
import { editableKit } from '../kitRecords'
import { withValue } from './kitRules'

/** The kit being edited. A newer stored copy replaces it only while nothing is unsaved. */
export function useKitForm(stored: AnyRecord) {
  const { values: kit, set, update, isChanged, markSaved } = useDraft(() => editableKit(stored))
  const [taken, setTaken] = useState(stored)
  if (stored !== taken) {
    setTaken(stored)
    if (!isChanged) {
      set(editableKit(stored))
      markSaved(editableKit(stored))
    }
  }
  const setValue = (path: string, value: unknown) => update((now: BrandKit) => withValue(now, path, value))
  return { kit, setValue, isChanged, markSaved }
}

/** What a group of controls needs of the form. */
export type KitForm = Pick<ReturnType<typeof useKitForm>, 'kit' | 'setValue'>
