import { useState } from 'react'
import { idText, type AnyRecord } from '@protocol/fields'
import { elementRecordId } from '@/lib/elements/elementFolders'
import type { RawErrorMessage } from '@/lib/language/errorText'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { useBrandKits, type StoredBrandKit } from '../wizard/useBrandKits'
import { fillUntouched } from './fillUntouched'

interface DraftRules<Draft> {
  /** Makes the draft from the starting value. It is called once. */
  read: (value: AnyRecord | null) => Draft
  /** How the content names an element that the host hasn't named. Such a name follows the content. */
  nameFor?: (draft: Draft) => string
  /** Styles a blank new element with the host's brand kit, as soon as that is loaded. */
  applyBrandKit?: (draft: Draft, kit: StoredBrandKit) => Draft
  firstStep?: number
}

/**
 * The state of a classic editor: its draft, step, folder and error. New props never replace the
 * draft while the editor is open. Spread `shell` on the `ElementWizardShell`.
 */
export function useElementDraft<Draft extends object>(
  {
    value,
    elementId,
    folders,
    currentFolder,
    initialBrandKitId,
    isSaving,
    onSave,
    onClose,
    onCreateFolder,
  }: ElementEditorProps,
  { read, nameFor, applyBrandKit, firstStep = 0 }: DraftRules<Draft>,
) {
  const [began] = useState(() => {
    const stored = read(value)
    const isNamedByContent = nameFor !== undefined && 'name' in stored && stored.name === nameFor(stored)
    return isNamedByContent ? { ...stored, name: '' } : stored
  })
  const [draft, setDraft] = useState(began)
  const [step, setStep] = useState(firstStep)
  const [error, setError] = useState<RawErrorMessage>(null)
  const [chosenFolderId, setFolderId] = useState('')
  const folderId = chosenFolderId || elementRecordId(currentFolder)

  const kitId = idText(value?.brand_kit_id) || initialBrandKitId
  const brandKit = useBrandKits({ enabled: !!kitId }).data?.find(({ id }) => id === kitId) ?? null
  const [awaitsKit, setAwaitsKit] = useState(!value)
  if (awaitsKit && brandKit && applyBrandKit) {
    setAwaitsKit(false)
    setDraft(fillUntouched(began, draft, applyBrandKit(draft, brandKit)))
  }

  const isEditing = elementId !== null
  return {
    draft,
    setDraft,
    /** Lays fields over the draft, and clears the error. */
    patch: (fields: Partial<Draft>) => {
      setError(null)
      setDraft((held) => ({ ...held, ...fields }))
    },
    /** Lays fields over one nested record of the draft. */
    patchGroup: <Group extends keyof Draft>(group: Group, fields: Partial<Draft[Group]>) => {
      setError(null)
      setDraft((held) => ({ ...held, [group]: { ...held[group], ...fields } }))
    },
    step,
    setStep,
    error,
    setError,
    isEditing,
    brandKit,
    /** Saves into the chosen folder. Never rejects: after a failure the editor simply stays open. */
    save: (payload: object = draft): void => {
      const { folderId: _, ...fields } = payload as AnyRecord
      onSave({ ...fields, folder_id: folderId }).catch(() => {})
    },
    shell: {
      currentStep: step,
      onStepChange: setStep,
      editMode: isEditing,
      isSaving,
      error,
      onClose,
      folders,
      folderId,
      onFolderChange: setFolderId,
      onCreateFolder,
      folderRequired: true,
    },
  }
}

/** What `useElementDraft` returns, for the steps of an editor. */
export type ElementDraft<Draft extends object> = ReturnType<typeof useElementDraft<Draft>>
