/*
 * Edits a stored webinar or meeting and saves the changes over the newest copy of its record. A
 * session's id keys the form, whose hook holds a draft and the baseline it is compared with.
 * Saving checks the draft, stores the streaming destinations, reloads the record, merges the edits
 * into it and calls the caller's onSave. After success the baseline and the draft move to the
 * merged values; after a failure both stay, so the user can try again.
 */
import { TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import type { Room } from '@/dashboard/rooms/room'
import { getScheduledSessionId, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { describeClosed } from '../../schedule/actions/scheduleRules'
import { reloadSession } from '../../schedule/actions/sessionRequests'
import { MeetingEditForm } from '../../schedule/dialog/MeetingEditForm'
import { CollapsibleSection } from '../../schedule/fields/sections'
import { useFormDraft } from '../../schedule/form/useFormDraft'
import { useStreamingFields } from '../../schedule/streaming/useStreamingFields'
import { buildSessionUpdate, checkSessionForm, sessionFormFromSession } from './sessionForm'
import { WebinarSections } from './WebinarSections'

export interface SessionEditFormProps {
  /**
   * Nothing is rendered while this is null or undefined.
   */
  session: SessionRecord | null | undefined
  rooms?: readonly Room[]
  /** Stores the changes. Without an id, a colleague has deleted the session, and the payload is a whole new one. */
  onSave: (id: string, payload: AnyRecord) => Promise<unknown>
  /** Cancels the event; the caller asks first. */
  onCancel?: (session: SessionRecord) => void
  /** Deletes the event; the caller asks first. */
  onDelete?: (session: SessionRecord) => void
  /** Opens the editor that has every setting. */
  onEditAdvanced?: (session: SessionRecord) => void
  /** Tells whether there are changes that closing the form would lose. */
  onDirtyChange?: (isDirty: boolean) => void
  /**
   * The caller's own busy flag; it blocks the save button together with the form's own.
   */
  isSaving?: boolean
  /** "inline" keeps the save bar at the bottom of the scrolling page. */
  variant?: 'inline' | 'modal'
}

/**
 * The props once a session is known to be there, so the inner parts need no null checks.
 */
type OpenProps = SessionEditFormProps & { session: SessionRecord }

const DANGER_ZONE_ID = 'danger-zone'
/**
 * Time given to the section to open before the page scrolls to it.
 */
const OPENING_MS = 250

/**
 * Words the title after the callbacks that were passed. The last case also covers having neither,
 * but the section isn't rendered then.
 */
function dangerTitleOf({ onCancel, onDelete }: OpenProps): string {
  if (onCancel && onDelete) return text('Delete or cancel this event')
  return onDelete ? text('Delete this event') : text('Cancel this event')
}

function DangerZone({
  isOpen,
  onOpenChange,
  ...props
}: OpenProps & { isOpen: boolean; onOpenChange: (isOpen: boolean) => void }) {
  const t = useTranslation()
  const { session, onCancel, onDelete } = props
  // An action whose callback is missing gets no row below, so a caller decides what is offered by
  // what it passes.
  const actions = [
    {
      run: onCancel,
      label: t('Cancel event'),
      effect: t('Everyone who is invited or registered is told by email. This cannot be undone.'),
    },
    { run: onDelete, label: t('Delete event'), effect: t('The event and its page are removed for good.') },
  ]
  return (
    <CollapsibleSection
      id={DANGER_ZONE_ID}
      title={t(dangerTitleOf(props))}
      icon={TriangleAlert}
      className="border-destructive/35"
      {...{ isOpen, onOpenChange }}
    >
      {actions.map(
        ({ run, label, effect }) =>
          run && (
            <div key={label} className="flex flex-wrap items-center justify-between gap-3">
              <p className="min-w-0 flex-1 basis-56 text-sm text-muted-foreground">{effect}</p>
              <Button type="button" variant="destructive" onClick={() => run(session)}>
                {label}
              </Button>
            </div>
          ),
      )}
    </CollapsibleSection>
  )
}

/** The values of the form, and its save. */
function useSessionForm({ session: stored, rooms = [], onSave, onDirtyChange }: OpenProps) {
  const form = useForm()
  const { deletedId, find } = useDeletedRecord()
  const id = getScheduledSessionId(stored)
  // The baseline that tells edits from untouched values. It is computed once on mount and replaced
  // after a save, so a refreshed session prop doesn't disturb what the user has typed.
  const [initial, setInitial] = useState(() => sessionFormFromSession(stored))
  const draft = useFormDraft(() => initial, form.clear)
  const streaming = useStreamingFields(draft, { isNew: false })
  const { isChanged } = draft
  // The cleanup reports false, so a caller's warning about lost changes doesn't outlive the form.
  // It also runs before each rerun, so a caller that passes a new function on every render gets
  // false and then the current value each time.
  useEffect(() => {
    onDirtyChange?.(isChanged)
    return () => onDirtyChange?.(false)
  }, [isChanged, onDirtyChange])

  function save() {
    const checked = checkSessionForm(draft.values, { stored, rooms, initial })
    if ('fault' in checked) return form.report(checked.fault)
    // The checked values become the draft before anything is sent. Later they serve as the
    // reference for spotting what was typed during the save.
    draft.set(checked.values)
    void form.run(async () => {
      // The destinations are stored first because their result is part of the payload. If that
      // fails, onSave isn't reached.
      const edited = { ...checked.values, streaming_settings: await streaming.saveDestinations() }
      const isDeleted = id === deletedId
      // A session known to be deleted isn't looked up again. The stored copy stands in whenever
      // there is no newer one.
      const newest = (isDeleted ? null : await find(id, reloadSession(stored))) ?? stored
      const context = { stored: newest, rooms, initial: sessionFormFromSession(newest) }
      // Puts what differs between the baseline and the edited values onto the newest record. If
      // the title was "Tour" at first and is now "Theirs" on the server, an untouched title field
      // yields "Theirs", while an edited one keeps the user's text.
      const values = layEditsOver(context.initial, edited, initial)
      const changes = buildSessionUpdate(values, context)
      // A deleted session needs its stored fields too, since the changes alone wouldn't make a
      // whole record.
      await (isDeleted ? onSave('', { ...stored, ...changes }) : onSave(id, changes))
      // Runs only once onSave has succeeded. Moving the baseline earlier would make failed edits
      // look untouched at the next try.
      setInitial(values)
      // Typing may go on while the request runs. If "Grand tour" was sent and the field now says
      // "Grand tour 2", the newer text is laid over the saved values instead of being lost.
      draft.update((now) => layEditsOver(values, now, checked.values))
      draft.markSaved(values)
    }, text('Failed to save. Please try again.'))
  }
  return { fields: { values: draft.values, set: draft.set, form, rooms }, form, streaming, isChanged, save }
}

function OpenForm(props: OpenProps) {
  const t = useTranslation()
  const { session, onEditAdvanced, variant = 'inline' } = props
  const { fields, form, streaming, isChanged, save } = useSessionForm(props)
  const [isDangerOpen, setIsDangerOpen] = useState(false)
  const isBusy = form.isBusy || props.isSaving
  // Either callback is enough for the section and for the button that leads to it.
  const hasDangerZone = Boolean(props.onCancel ?? props.onDelete)

  function showDangerZone() {
    const scroll = () =>
      document.getElementById(DANGER_ZONE_ID)?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    setIsDangerOpen(true)
    // The flag still has its value from before this click, so a closed section gets 250 ms to open
    // and an open one is scrolled to at once.
    setTimeout(scroll, isDangerOpen ? 0 : OPENING_MS)
  }
  // Opening the other editor could drop the draft, so unsaved changes produce an error message
  // instead.
  const editAdvanced = () =>
    isChanged
      ? form.report({ message: text('Save your changes before continuing.') })
      : onEditAdvanced?.(session)

  // The session type in the draft chooses between the webinar sections and the meeting form.
  // Whether a meeting is closed is judged from the stored session, but with the draft's choice
  // about recurrence.
  return (
    <form
      ref={form.ref}
      noValidate
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a new page.
        event.preventDefault()
        save()
      }}
    >
      <div className="flex flex-wrap justify-end gap-2 empty:hidden">
        {hasDangerZone && (
          <Button
            type="button"
            variant="ghost"
            size="sm"
            className="text-muted-foreground"
            onClick={showDangerZone}
          >
            {`${t(dangerTitleOf(props))}…`}
          </Button>
        )}
        {onEditAdvanced && (
          <Button type="button" variant="outline" size="sm" onClick={editAdvanced}>
            {t('Open the full editor')}
          </Button>
        )}
      </div>
      {fields.values.session_type === 'webinar' ? (
        <WebinarSections {...fields} session={session} />
      ) : (
        <MeetingEditForm
          {...fields}
          streaming={streaming}
          isNew={false}
          isClosed={describeClosed({ ...session, recurringEvent: fields.values.recurringEvent }) !== ''}
        />
      )}
      {hasDangerZone && <DangerZone {...props} isOpen={isDangerOpen} onOpenChange={setIsDangerOpen} />}
      <div
        className={cn(
          'flex flex-col gap-3 rounded-xl border bg-popover p-3',
          variant === 'inline' && 'sticky bottom-3 shadow-float',
        )}
      >
        {form.error && <Alert>{form.error}</Alert>}
        <div className="flex items-center justify-between gap-3 pl-1">
          <p role="status" className="text-sm text-muted-foreground">
            {isChanged ? t('You have unsaved changes.') : t('All changes are saved.')}
          </p>
          <Button disabled={isBusy || !isChanged}>
            {isBusy && <Spinner />}
            {t('Save Changes')}
          </Button>
        </div>
      </div>
    </form>
  )
}

/** Edits a stored session in place. Edits stay while its record is refreshed; another session starts afresh. */
export const SessionEditForm = ({ session, ...props }: SessionEditFormProps) =>
  session && <OpenForm key={getScheduledSessionId(session)} session={session} {...props} />
