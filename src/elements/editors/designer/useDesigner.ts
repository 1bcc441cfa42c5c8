/*
 * Holds the state of one open designer. The draft as it was opened stays fixed, and edits collect
 * in a separate partial object that is laid over it on each render. Errors are computed from that
 * merged draft, and saving goes ahead only when there are none.
 */
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { brandKitToLiveKit } from '../../live/model/liveTokens'
import { elementRecordIdOrNull } from '../../records/common/elementRecord'
import type { LiveElementType } from '../../records/designed/liveElementCatalog'
import { isDesignerElement } from '../../records/designed/liveElementDesign'
import type { ElementDesignerProps } from '../router/ElementEditorProps'
import { useBrandKits } from '../wizard/useBrandKits'
import { validateDesignerContent } from './rules/designerContent'
import {
  draftElementData,
  hasFontError,
  initialDesignerState,
  type DesignerDraft,
} from './rules/designerDraft'
import { DESIGNER_TYPE_INFO } from './rules/designerFields'

/** The draft of one element in the designer, its errors and its save. */
export function useDesigner(
  type: LiveElementType,
  { element, initialBrandKitId, isSaving, onSave }: ElementDesignerProps,
) {
  // An element that is not a designer element, or has no record id, counts as new.
  const storedId = isDesignerElement(element) ? elementRecordIdOrNull(element) : null
  const isEditing = storedId !== null
  // Computed once, on the first render. A later change of type or element does not reopen the
  // draft; that takes a remount.
  const [opened] = useState(() => initialDesignerState(type, element))
  const [changes, setChanges] = useState<Partial<DesignerDraft>>({})
  const [showErrors, setShowErrors] = useState(false)
  // The caller tells of a failure; the draft stays as it is.
  const sending = useAction((fields: Parameters<typeof onSave>[0]) => onSave(fields).catch(() => {}))

  const stored = useBrandKits().data ?? []
  const kits = stored.flatMap((kit) => brandKitToLiveKit(kit) ?? [])
  // A new element starts with the kit of the calling screen, else the default one, until the host chooses.
  const startKit =
    kits.find(({ id }) => id === (opened.kit?.id ?? initialBrandKitId)) ??
    brandKitToLiveKit(stored.find((kit) => kit.is_default))
  // An existing element keeps the kit stored with it, even if that kit has since changed.
  const kit = isEditing ? opened.kit : (startKit ?? opened.kit)
  // The changes come last so that a kit chosen by the host, or null for none, wins over the
  // starting kit.
  const draft: DesignerDraft = { ...opened, kit, ...changes }

  const errors = validateDesignerContent(type, draft.content)
  const hasErrors = Object.keys(errors).length > 0 || hasFontError(draft.design)

  async function save() {
    if (hasErrors) return setShowErrors(true)
    if (isSaving) return
    const name = draft.name.trim() || DESIGNER_TYPE_INFO[type].label
    // The stored data is passed along so that poll options keep their votes.
    await sending.run({ name, ...draftElementData(type, draft, element?.data) })
  }

  // Merges one level deep, so a patch of content must hold the complete content.
  const patch = (members: Partial<DesignerDraft>) => setChanges((before) => ({ ...before, ...members }))
  return {
    type,
    /** Null for a new element. */
    storedId,
    isEditing,
    draft,
    kits,
    errors,
    hasErrors,
    showErrors,
    isBusy: isSaving || sending.isBusy,
    patch,
    save,
  }
}

export type Designer = ReturnType<typeof useDesigner>
