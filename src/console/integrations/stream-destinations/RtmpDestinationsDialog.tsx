/*
 * Shows a modal that lists the saved RTMP destinations of one platform beside an editor for one of
 * them or for a new draft. The form on screen is worked out at each render from the local choice,
 * the draft that the parent keeps and the destination list, so a refreshed list takes effect by
 * itself. Edits come back through `change`, which also hands an unsaved draft to the parent.
 * Saving and deleting go through `useRtmpChanges`, whose busy state blocks closing and submitting
 * meanwhile.
 */
import { type FormEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import type { RtmpDestination } from '@/components/streaming/savedDestinations'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { type RtmpPlatform, streamPlatformOf } from '@/lib/streamPlatforms'
import { RtmpDestinationList } from './RtmpDestinationList'
import { focusRtmpField, RtmpFields } from './RtmpFields'
import {
  checkRtmpForm,
  isPristineRtmpDraft,
  newRtmpDraft,
  type RtmpDestinationForm,
  rtmpFormFromDestination,
} from './rtmpForm'
import { RtmpEditorHead, RtmpFastSetup, RtmpSaveStatus } from './RtmpGuidance'
import { RTMP_SETUP_GUIDES } from './rtmpSetupGuides'
import { useRtmpChanges } from './useRtmpChanges'

/**
 * Ties the submit button to the status text, so a screen reader can read what is still missing
 * along with the button.
 */
const STATUS_ID = 'rtmp-destination-status'

interface RtmpDestinationsDialogProps {
  provider: RtmpPlatform
  /** Those of this platform. */
  destinations: readonly RtmpDestination[]
  /** What was typed into a new destination of this platform when the dialog was last closed. */
  savedDraft: RtmpDestinationForm | null
  /**
   * Null throws the kept draft away.
   */
  onDraftChange: (draft: RtmpDestinationForm | null) => void
  onRefresh: () => Promise<boolean>
  onClose: () => void
}

/**
 * Keeps only the choice in state. The form is the choice while it is valid, else the kept draft,
 * else the first editable destination, else a fresh draft.
 */
function useRtmpForm({ provider, destinations, savedDraft, onDraftChange }: RtmpDestinationsDialogProps) {
  // Null until the host selects or types something; up to then the form follows the props.
  const [chosen, setChosen] = useState<RtmpDestinationForm | null>(null)
  const draft = savedDraft ?? newRtmpDraft(provider, destinations)
  // Read-only destinations are passed over, so a list that holds nothing else opens on a draft.
  const first = destinations.find(({ isReadOnly }) => !isReadOnly)
  // A draft has no id and stays valid. A saved choice is valid only while the list has its id:
  // once "a" is deleted and the list is read again, the form falls back to `atOpening` instead of
  // editing what is gone.
  const isStillThere = chosen && (!chosen.id || destinations.some(({ id }) => id === chosen.id))
  const atOpening = first && !savedDraft ? rtmpFormFromDestination(provider, first) : draft
  const form = isStillThere ? chosen : atOpening
  return {
    form,
    select: (destination: RtmpDestination) => setChosen(rtmpFormFromDestination(provider, destination)),
    change(changes: Partial<RtmpDestinationForm>) {
      const saved = destinations.find(({ id }) => id === form.id)
      const changed = { ...form, ...changes }
      // The saved key belongs to the saved address: another server needs its own.
      changed.hasStreamKey = saved?.hasStreamKey === true && changed.rtmpUrl.trim() === saved.rtmpUrl
      setChosen(changed)
      // Only drafts go to the parent, so edits of a saved destination end with the dialog. An
      // untouched draft is passed as null; otherwise the next opening would start on it instead of
      // on a saved destination.
      if (!changed.id) onDraftChange(isPristineRtmpDraft(changed, provider, destinations) ? null : changed)
    },
    openDraft() {
      // The fields are keyed by the form's id, so going from a saved destination to the draft
      // replaces the inputs. They have to be in the page before the focus call below, or it would
      // reach an input that is about to be removed.
      flushSync(() => setChosen(draft))
      const { states, isReady } = checkRtmpForm(draft)
      // Used only for a kept draft that is not ready: with a valid address and no key the focus
      // goes to the key, with a missing or malformed address to the address.
      const firstMissing = states.rtmpUrl === 'filled' ? 'streamKey' : 'rtmpUrl'
      focusRtmpField(isReady || !savedDraft ? 'label' : firstMissing)
    },
  }
}

/** Lists and edits the saved destinations of one platform. It is open while it is mounted. */
export default function RtmpDestinationsDialog(props: RtmpDestinationsDialogProps) {
  const t = useTranslation()
  const { provider, destinations, onDraftChange, onClose } = props
  const { form, select, change, openDraft } = useRtmpForm(props)
  const { save, askToDelete, isSaving, deletingId, isBusy } = useRtmpChanges(props)
  const value = t(streamPlatformOf(provider).name)
  const source = t(RTMP_SETUP_GUIDES[provider].source)
  const canSave = checkRtmpForm(form).isReady && !isBusy
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    if (canSave) void save(form)
  }
  // Cancel discards the draft on screen, while closing in another way keeps it. When a saved
  // destination is on screen, a draft kept earlier survives Cancel too.
  const cancel = () => {
    if (!form.id) onDraftChange(null)
    onClose()
  }
  // `open` is constant, so a request to close works only through `onClose`, and it is dropped
  // while a change is running.
  return (
    <Dialog open onOpenChange={() => isBusy || onClose()}>
      <DialogContent className="max-w-4xl md:grid-cols-[15rem_minmax(0,1fr)] md:gap-x-8">
        <div className="col-span-full flex items-start gap-3">
          <StreamPlatformTile platform={provider} />
          <DialogHeader>
            <DialogTitle>
              {/rtmp/i.test(value)
                ? t('{value} Destinations', { value })
                : t('{value} RTMP Destinations', { value })}
            </DialogTitle>
            <DialogDescription>
              {t(
                'Save manual RTMP credentials for live streaming. Stream keys stay encrypted on the server.',
              )}
            </DialogDescription>
          </DialogHeader>
        </div>
        <RtmpDestinationList
          {...{ destinations, form, deletingId, isBusy }}
          platformName={value}
          onNew={openDraft}
          onSelect={select}
          onDelete={(destination) => void askToDelete(destination)}
        />
        <form className="flex min-w-0 flex-col gap-4" onSubmit={submit}>
          <RtmpEditorHead
            {...{ provider, form }}
            savedLabel={destinations.find(({ id }) => id === form.id)?.label}
            isFirst={destinations.length === 0}
          />
          <RtmpFastSetup provider={provider} />
          <RtmpFields key={form.id} {...{ form, source }} onChange={change} />
          <p className="text-xs text-muted-foreground">
            <strong className="font-medium text-foreground">{t('Security note:')}</strong>{' '}
            {t('Stream keys are encrypted on save and are not shown again after this dialog closes.')}
          </p>
          <RtmpSaveStatus id={STATUS_ID} {...{ form, source }} />
          <DialogFooter>
            <Button type="button" variant="outline" disabled={isBusy} onClick={cancel}>
              {t('Cancel')}
            </Button>
            <Button type="submit" disabled={!canSave} aria-describedby={STATUS_ID}>
              {isSaving && <Spinner />}
              {form.id ? t('Save Destination') : t('Add Destination')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
