/*
 * Saves and deletes the RTMP destinations of one platform through the API and reports the outcome
 * in toasts. A save sends the form, drops the kept draft if the destination was new, reads the
 * list again and closes the dialog. A deletion asks first and leaves the dialog open if the list
 * could be read again. Both run through `useAction`, and their joint `isBusy` lets the dialog hold
 * back a second change.
 */
import { useAction } from '@/components/actions/useAction'
import type { RtmpDestination } from '@/components/streaming/savedDestinations'
import { streamingDestinationsApi } from '@/lib/api/resources/streamingDestinationsApi'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { type RtmpPlatform, streamPlatformOf } from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'
import { type RtmpDestinationForm, rtmpSavePayload } from './rtmpForm'

interface RtmpChangesOptions {
  provider: RtmpPlatform
  /** Those of this platform. */
  destinations: readonly RtmpDestination[]
  /** Returns false, or fails, when the list could not be read again. */
  onRefresh: () => Promise<boolean>
  onDraftChange: (draft: RtmpDestinationForm | null) => void
  onClose: () => void
}

/**
 * Takes the destinations that would remain. With three saved, `others` has two and the text gives
 * the count; a single one is called by its label, or by the platform's name if that is blank.
 */
function describeDeletion(t: Translate, platform: string, others: readonly RtmpDestination[]): string {
  if (others.length === 0) {
    return t(
      'Only this destination and its saved stream key are removed. It is your only {platform} destination, and you can add a new one any time.',
      { platform },
    )
  }
  return others.length === 1
    ? t(
        'Only this destination and its saved stream key are removed. Your other {platform} destination, "{other}", stays as it is.',
        { platform, other: others[0]?.label || platform },
      )
    : t(
        'Only this destination and its saved stream key are removed. Your other {count} {platform} destinations stay as they are.',
        { platform, count: others.length },
      )
}

/** Saves and deletes a platform's destinations, one change at a time. */
export function useRtmpChanges({
  provider,
  destinations,
  onRefresh,
  onDraftChange,
  onClose,
}: RtmpChangesOptions) {
  const t = useTranslation()
  const platform = t(streamPlatformOf(provider).name)

  // A rejected refresh becomes false here. If it were thrown on, `useAction` would treat a change
  // that did go through as failed.
  async function refresh(): Promise<boolean> {
    if (await onRefresh().catch(() => false)) return true
    toast.warning(
      t(
        'The change was saved, but the destination list could not refresh yet. Reopen this panel if the list looks stale.',
      ),
    )
    return false
  }

  const saving = useAction(
    async (form: RtmpDestinationForm) => {
      const payload = rtmpSavePayload(provider, form)
      // An empty id marks a draft, which is created; anything else is updated.
      await (form.id
        ? streamingDestinationsApi.update(form.id, payload)
        : streamingDestinationsApi.create(payload))
      // Has to follow the request: if that fails, this line is not reached and the typed draft
      // survives.
      if (!form.id) onDraftChange(null)
      toast.success(
        form.id
          ? t('{platform} destination updated', { platform })
          : t('{platform} destination saved', { platform }),
      )
      // The result does not matter, as the dialog closes either way; waiting lets the list be
      // read, or the warning appear, before it does.
      await refresh()
      onClose()
    },
    { failed: t('Could not save RTMP destination') },
  )

  // The id has to stay the first argument, because `deletingId` reads it from `busyWith`.
  const deleting = useAction(
    async (id: string, name: string) => {
      await streamingDestinationsApi.remove(id)
      toast.success(t('"{name}" deleted', { name }))
      // With a list that could not be read again the dialog would still offer the deleted
      // destination, so it closes.
      if (!(await refresh())) onClose()
    },
    { failed: t('Could not delete RTMP destination') },
  )

  async function askToDelete({ id, label }: RtmpDestination) {
    const name = label || platform
    const isSure = await confirmDialog({
      title: t('Delete this {platform} destination?', { platform }),
      description: describeDeletion(
        t,
        platform,
        destinations.filter((other) => other.id !== id),
      ),
      subject: name,
      badge: t('Stream destination'),
      confirmLabel: t('Delete {name}', { name }),
      cancelLabel: t('Keep it'),
      tone: 'danger',
      icon: 'stream',
    })
    // The question is asked outside the action, so `isBusy` covers only the removal itself.
    if (isSure) await deleting.run(id, name)
  }

  return {
    save: saving.run,
    askToDelete,
    isSaving: saving.isBusy,
    deletingId: deleting.busyWith?.[0] ?? null,
    isBusy: saving.isBusy || deleting.isBusy,
  }
}
