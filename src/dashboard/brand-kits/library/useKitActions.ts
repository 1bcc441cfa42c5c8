/*
 * Turns the plain write operations of the library into actions that ask, write and report with a
 * toast. Deleting and changing the global default ask for confirmation first; duplicating and
 * creating from a template write at once. Every write goes through report, which settles what
 * counts as success. An operation that isn't given leaves its action undefined, and the menus rely
 * on that to leave the entry out.
 */
import { useNavigate } from 'react-router'
import { recordOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { duplicateBrandKit, kitEditPath, type ShownKit } from '../kitRecords'

/** What the library may do. Whatever is absent is not offered. */
export interface KitOperations {
  /**
   * For this and the other writes, resolving isn't enough: a result with a truthy skipped counts
   * as a failure.
   */
  onCreate?: (kit: object) => Promise<unknown>
  onDelete?: (id: string) => Promise<unknown>
  /**
   * Serves both directions: true sets the kit as the default and false removes it.
   */
  onSetGlobalDefault?: (id: string, isDefault: boolean) => Promise<unknown>
  canEdit?: boolean
}

/** The library's operations, each with its question and its report. */
export function useKitActions({ onCreate, onDelete, onSetGlobalDefault, canEdit }: KitOperations) {
  const t = useTranslation()
  const navigate = useNavigate()
  // Fallback for use in the middle of a question, hence the lower case.
  const nameOf = ({ displayName }: ShownKit) => displayName || t('this brand kit')

  // The work is already under way when it gets here; this only waits for it. A rejection ends as
  // an error toast and false, so callers needn't catch it.
  async function report(work: Promise<unknown>, done: string, failed: string): Promise<boolean> {
    try {
      // The error has no message on purpose of the toast: with nothing to describe, the failed
      // text is shown.
      if (recordOf(await work).skipped) throw new Error()
      toast.success(done)
      return true
    } catch (failure) {
      toast.error(describeFailure(t, failure, failed))
      return false
    }
  }

  // The copy of "Acme" is named "Acme (Copy)"; a kit without a name becomes "Brand Kit (Copy)".
  const duplicate =
    onCreate &&
    ((kit: ShownKit) => {
      const copy = duplicateBrandKit(kit, t('{name} (Copy)', { name: kit.displayName || t('Brand Kit') }))
      return report(onCreate(copy), t('Brand kit duplicated.'), t('Could not duplicate brand kit.'))
    })

  const createFromTemplate =
    onCreate &&
    ((kit: object) =>
      report(
        onCreate(kit),
        t('Brand kit created from template.'),
        t('Could not create brand kit from template.'),
      ))

  // Saying no ends the action quietly, with neither a write nor a toast. The same holds for both
  // default actions below.
  const remove =
    onDelete &&
    (async (kit: ShownKit) => {
      const isWanted = await confirmDialog({
        title: t('Delete brand kit?'),
        description: t('Are you sure you want to delete "{name}"? This cannot be undone.', {
          name: nameOf(kit),
        }),
        confirmLabel: t('Delete'),
        tone: 'danger',
        icon: 'trash',
      })
      if (isWanted) await report(onDelete(kit.id), t('Brand kit deleted.'), t('Could not delete brand kit.'))
    })

  const setDefault =
    onSetGlobalDefault &&
    (async (kit: ShownKit) => {
      const isWanted = await confirmDialog({
        title: t('Set {name} as global default?', { name: nameOf(kit) }),
        description: t(
          'From their next session on, rooms without a brand kit of their own start in this one. Pages of webinars without one take its colors at once.',
        ),
        confirmLabel: t('Set as Default'),
        cancelLabel: t('Cancel'),
        tone: 'primary',
        icon: 'sparkles',
      })
      if (isWanted)
        await report(
          onSetGlobalDefault(kit.id, true),
          t('Set as global default.'),
          t('Could not set as global default.'),
        )
    })

  const removeDefault =
    onSetGlobalDefault &&
    (async (kit: ShownKit) => {
      const isWanted = await confirmDialog({
        title: t('Remove global default?'),
        description: t('Rooms without a brand kit of their own go back to the standard look.'),
        confirmLabel: t('Remove Default'),
        tone: 'warning',
      })
      if (isWanted)
        await report(
          onSetGlobalDefault(kit.id, false),
          t('Removed as global default.'),
          t('Could not remove global default.'),
        )
    })

  // Only leads to the editor's page, so there is nothing to confirm or report.
  const edit = canEdit ? ({ id }: ShownKit) => navigate(kitEditPath(id)) : undefined
  return { edit, duplicate, createFromTemplate, remove, setDefault, removeDefault }
}

/**
 * Derived from the hook, so each action keeps its "or undefined" and callers have to check for it.
 */
export type KitActions = ReturnType<typeof useKitActions>
