/*
 * Turns the stored changes that a page is allowed to make into handlers for its cards, its import
 * and its dialogs. An operation that is missing leaves the matching card action undefined. Card
 * actions report their own failures as toasts, whereas `save` passes a rejection on, so that the
 * dialog that called it can stay open. The open dialog is shared state: the cards set it, and
 * `save` reads from it which preset the editing began with.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { presetContentOf, type RoomPreset } from '@protocol/presets/roomPreset'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { ArchitectMode } from './architect/askArchitect'
import { exportRoomPreset, readRoomPresetFile } from './presetFile'
import { importPresetName, makeCopyName, presetLaunchPath } from './presetRules'
import type { PresetActions } from './RoomPresetCard'

/** The stored changes that the page may make. One that is missing is not offered. */
export interface PresetOperations {
  /**
   * Also decides whether `variations` is offered, since those become new presets.
   */
  onCreate?: (preset: RoomPreset) => Promise<unknown>
  /** `opened` is the preset as it was when its editing began. */
  onUpdate?: (id: string, preset: RoomPreset, opened?: RoomPreset) => Promise<unknown>
  /**
   * Called only after the user has confirmed.
   */
  onDelete?: (id: string) => Promise<unknown>
  onSetDefault?: (id: string) => Promise<unknown>
  /**
   * Decides whether `launch` is offered, but its failure does not stop a launch.
   */
  onTrackLaunch?: (id: string) => Promise<unknown>
}

/**
 * `template` and `source` hold the preset that the dialog was opened on; `save` hands it on as
 * `opened`.
 */
type PresetDialog =
  | { kind: 'editor'; template?: RoomPreset; initialData?: RoomPreset }
  | { kind: 'architect'; mode: ArchitectMode; source?: RoomPreset }

/**
 * Title and fallback come in untranslated and are translated here, when the failure happens.
 */
function tellFailure(title: string, failure: unknown, fallback: string = text('Please try again.')): void {
  const description = describeFailure(translate, failure, translate(fallback))
  toast.error(translate(title), { description })
}

/**
 * Resolves even when the work failed, so a caller that must know the outcome can't use it. An
 * omitted fallback reaches `tellFailure` as undefined, and its default applies.
 */
async function attempt(work: () => unknown, title: string, fallback?: string): Promise<void> {
  try {
    // Without the await, a rejected promise would slip past the catch; a plain throw is caught as
    // well.
    await work()
  } catch (failure) {
    tellFailure(title, failure, fallback)
  }
}

const confirmDeletion = ({ name }: RoomPreset) =>
  confirmDialog({
    title: `Delete "${name}"?`,
    description: text('This room preset will be permanently removed. This cannot be undone.'),
    subject: name,
    badge: text('Room preset'),
    confirmLabel: text('Delete preset'),
    cancelLabel: text('Keep preset'),
    tone: 'danger',
    icon: 'trash',
  })

/** What the presets page does: the cards' actions, the import, and which dialog is open. */
export function usePresetActions(presets: readonly RoomPreset[], operations: PresetOperations) {
  // As constants they stay narrowed inside the handlers below, which run later; properties of
  // `operations` would need another check there.
  const { onCreate, onUpdate, onDelete, onSetDefault, onTrackLaunch } = operations
  const navigate = useNavigate()
  const [dialog, setDialog] = useState<PresetDialog | null>(null)
  const { deletedId, find } = useDeletedRecord()

  const cardActions: PresetActions = {
    // Needs no stored change, so it is there whatever the operations are.
    export: (preset) =>
      attempt(() => exportRoomPreset(preset), text('Export failed'), text('Could not export preset.')),
    launch:
      onTrackLaunch &&
      ((preset) => {
        // Not awaited, so that opening the room doesn't wait for the tracking. A preset without an
        // id is launched untracked.
        if (preset.id)
          onTrackLaunch(preset.id).catch((failure) =>
            logger.warn('[preset launch tracking] non-blocking failure:', failure),
          )
        return navigate(presetLaunchPath(preset))
      }),
    edit: onUpdate && ((template) => setDialog({ kind: 'editor', template })),
    suggestions: onUpdate && ((source) => setDialog({ kind: 'architect', mode: 'suggestions', source })),
    variations: onCreate && ((source) => setDialog({ kind: 'architect', mode: 'variations', source })),
    duplicate:
      onCreate &&
      ((preset) =>
        attempt(
          () => onCreate({ ...presetContentOf(preset), name: makeCopyName(preset.name, presets) }),
          text('Could not duplicate preset'),
        )),
    setDefault:
      onSetDefault &&
      (({ id = '' }) => attempt(() => onSetDefault(id), text('Could not change the default preset'))),
    delete:
      onDelete &&
      (async (preset) => {
        // The question stands outside `attempt`, so the toast about a failed deletion covers the
        // deletion alone.
        if (await confirmDeletion(preset))
          await attempt(
            () => onDelete(preset.id ?? ''),
            text('Could not delete preset'),
            text('Failed to delete preset'),
          )
      }),
  }

  const importing = useAction(
    async (file: File) => {
      // A refused file throws here, before anything is stored, and the success toast is skipped.
      const preset = await readRoomPresetFile(file)
      // With "Standup" already in the list, an imported "Standup" becomes "Standup (Copy)"; the
      // toast names the final one.
      const finalName = importPresetName(preset.name, presets)
      await onCreate?.({ ...preset, name: finalName })
      toast(translate('Preset imported'), {
        description: translate('Imported as "{finalName}".', { finalName }),
      })
    },
    { failed: translate('Import failed.'), showsErrorInPlace: true },
  )

  /** A preset with an id is stored over that one; any other is new. */
  const save = async (preset: RoomPreset) => {
    // Undefined for a new preset or when no dialog is open.
    const opened = dialog?.kind === 'editor' ? dialog.template : dialog?.source
    const { id } = preset
    // An update would have no record to go to, so the content of a deleted preset is kept as a new
    // one. The old id is cleared first.
    if (!id || id === deletedId) return onCreate?.({ ...preset, id: undefined })
    return onUpdate && find(id, onUpdate(id, preset, opened))
  }

  // Throws again after the toast; otherwise the caller would take the failure for a success.
  const applyProposal = (preset: RoomPreset) =>
    save(preset).catch((failure) => {
      tellFailure(text('Could not apply AI preset'), failure)
      throw failure
    })

  return { cardActions, importing, save, applyProposal, dialog, setDialog }
}
