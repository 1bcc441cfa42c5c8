import { type ReactNode, useState } from 'react'
import { type Draft, useDraft } from '@/components/forms/useDraft'
import { type FormState, useForm } from '@/components/forms/useForm'
import type { BrandFault } from '@/lib/agency/agencyBrand'
import { useTranslation } from '@/lib/language/translate'
import { useSaveSettings } from '../agencyQueries'
import { SuccessLine } from './pageParts'

interface SettingsGroupRules<Values> {
  saved: Values
  findFault: (values: Values) => BrandFault | null
  /** A save that names only the `changes` keeps what a colleague has saved meanwhile. */
  toRequest: (values: Values, changes: Partial<Values>) => object
  /** Both to be translated. */
  done: string
  failed: string
}

/** Settings that are saved together, and by themselves. */
export interface SettingsGroup<Values> extends Pick<
  Draft<Values>,
  'values' | 'changes' | 'isChanged' | 'edit' | 'discard'
> {
  form: FormState
  submit: () => void
  /** Says that the last save went well, until the next edit. */
  success: ReactNode
  /** Ties a text field to a value and to its fault. */
  field: (name: keyof Values & string) => {
    name: string
    value: string
    error?: string
    onChange: (value: string) => void
  }
}

/** Keeps only what was typed, laid over the newest overview, so that saving one group never touches another. */
export function useSettingsGroup<Values extends object>({
  saved,
  findFault,
  toRequest,
  done,
  failed,
}: SettingsGroupRules<Values>): SettingsGroup<Values> {
  const t = useTranslation()
  const form = useForm()
  const draft = useDraft(saved)
  const { values, changes } = draft
  const saveSettings = useSaveSettings()
  const [isSaved, setIsSaved] = useState(false)
  async function save() {
    await saveSettings(toRequest(values, changes))
    draft.settle(values)
    setIsSaved(true)
  }
  function forgetOutcome() {
    setIsSaved(false)
    form.clear()
  }
  function edit(more: Partial<Values>) {
    forgetOutcome()
    draft.edit(more)
  }
  return {
    values,
    changes,
    isChanged: draft.isChanged,
    edit,
    discard() {
      forgetOutcome()
      draft.discard()
    },
    form,
    submit() {
      const fault = findFault(values)
      setIsSaved(false)
      if (fault) form.report(fault)
      else void form.run(save, failed)
    },
    success: isSaved && <SuccessLine>{t(done)}</SuccessLine>,
    field: (name) => ({
      name,
      value: String(values[name]),
      error: form.errorOf(name),
      onChange: (value) => edit({ [name]: value } as Partial<Values>),
    }),
  }
}
