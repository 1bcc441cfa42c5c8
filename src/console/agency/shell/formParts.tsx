import { type ComponentProps, type ReactNode, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { type Draft, useDraft } from '@/components/forms/useDraft'
import { Alert } from '@/components/ui/Alert'
import type { BrandFault } from '@/lib/agency/agencyBrand'
import { useTranslation } from '@/lib/language/translate'
import { useSaveSettings } from '../agencyQueries'
import { SuccessLine } from './pageParts'

interface SettingsGroupRules<Values> {
  saved: Values
  findFault: (values: Values) => BrandFault | null
  /** A save that names only the `changes` keeps what a colleague has saved meanwhile. */
  toRequest: (values: Values, changes: Partial<Values>) => object
  /** Both already translated. */
  done: string
  failed: string
}

/** Settings that are saved together, and by themselves. */
export interface SettingsGroup<Values> extends Pick<
  Draft<Values>,
  'values' | 'changes' | 'isChanged' | 'edit' | 'discard'
> {
  isSaving: boolean
  /** What went well or wrong last; it stays until the next edit. */
  feedback: ReactNode
  /** Ties a text field to a value and to its fault. */
  field: (name: keyof Values & string) => {
    name: string
    value: string
    error?: string
    onChange: (value: string) => void
  }
  /** For the `form` element around the group. */
  form: Pick<ComponentProps<'form'>, 'noValidate' | 'onSubmit'>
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
  const draft = useDraft(saved)
  const saveSettings = useSaveSettings()
  const [outcome, setOutcome] = useState<BrandFault | 'saved' | null>(null)
  const save = useAction(
    async (values: Values) => {
      await saveSettings(toRequest(values, draft.changes))
      draft.settle(values)
      setOutcome('saved')
    },
    { failed, showsErrorInPlace: true },
  )
  function forgetOutcome() {
    setOutcome(null)
    save.clearError()
  }
  function edit(changes: Partial<Values>) {
    forgetOutcome()
    draft.edit(changes)
  }
  function submit(form: HTMLFormElement) {
    const fault = findFault(draft.values)
    setOutcome(fault)
    if (fault) form.querySelector<HTMLElement>(`[name="${fault.field}"]`)?.focus()
    else void save.run(draft.values)
  }
  return {
    values: draft.values,
    changes: draft.changes,
    isChanged: draft.isChanged,
    isSaving: save.isBusy,
    edit,
    discard() {
      forgetOutcome()
      draft.discard()
    },
    feedback: save.error ? (
      <Alert>{save.error}</Alert>
    ) : (
      outcome === 'saved' && <SuccessLine>{done}</SuccessLine>
    ),
    field: (name) => ({
      name,
      value: String(draft.values[name]),
      error: outcome !== 'saved' && outcome?.field === name ? t(outcome.message) : undefined,
      onChange: (value) => edit({ [name]: value } as Partial<Values>),
    }),
    form: {
      noValidate: true,
      onSubmit(event) {
        event.preventDefault()
        submit(event.currentTarget)
      },
    },
  }
}
