/*
 * Edits a new or stored session in a dialog and turns the entries into a payload for onSave. One
 * draft feeds the streaming fields, the search for a room clash and the form. Saving checks the
 * draft, stores the destinations, reads the session anew, lays the edits over it and then hands
 * over the payload, in this order. While the dialog is closed nothing is mounted, so a draft lasts
 * from opening to closing.
 */
import type { AnyRecord } from '@protocol/fields'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { DialogClose } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import type { Room } from '@/dashboard/rooms/room'
import {
  getScheduledSessionId,
  scheduledSessionTitle,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, useTranslation } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import { describeClosed } from '../actions/scheduleRules'
import { reloadSession } from '../actions/sessionRequests'
import type { MeetingDraft } from '../fields/meetingFields'
import { addInvitee, INVALID_ADDRESS, NO_INVITEE } from '../form/addresses'
import { EditorDialog } from '../form/EditorDialog'
import { findRoomClash } from '../form/findRoomClash'
import { meetingFormDefaults, meetingFormFromSession } from '../form/meetingForm'
import { buildMeetingPayload, findMeetingFault } from '../form/meetingPayload'
import { useFormDraft } from '../form/useFormDraft'
import { kindOfType } from '../sessionKinds'
import { useStreamingFields } from '../streaming/useStreamingFields'
import { MeetingEditForm } from './MeetingEditForm'

/**
 * Looked up by the kind of the draft's type, so a further kind needs an entry here as well. The
 * words are translated by t at rendering.
 */
const WORDS = {
  meeting: {
    newTitle: text('Schedule a meeting'),
    editTitle: text('Edit meeting'),
    create: text('Create Meeting'),
  },
  webinar: {
    newTitle: text('Set up a webinar'),
    editTitle: text('Edit webinar'),
    create: text('Create Webinar'),
  },
  live_stream: {
    newTitle: text('Plan a live stream'),
    editTitle: text('Edit live stream'),
    create: text('Create Live Stream'),
  },
}

export interface ScheduleSessionDialogProps {
  isOpen: boolean
  onClose: () => void
  onCloseAutoFocus?: (event: Event) => void
  /** Stores the payload, over the given session or as a new one, and closes the dialog. */
  onSave: (payload: AnyRecord, stored: SessionRecord | null) => Promise<unknown>
  /** The session to edit; none for a new one. */
  meeting?: SessionRecord | null
  /**
   * Like the prefilled date, it matters only for a new session; a stored one brings its own type
   * and start.
   */
  defaultSessionType?: string
  prefilledDate?: string | null
  rooms: readonly Room[]
  /** All that is planned. */
  sessions: readonly SessionRecord[]
  /**
   * Goes into the first values of the draft and into the payload, and may be null in both.
   */
  currentUser: User | null
}

/**
 * Holds the hooks, so that they start with each opening. It is mounted under the session's id:
 * another id brings a fresh instance, while a newer copy of the same session keeps this one with
 * what was typed.
 */
function OpenDialog({
  meeting: opened = null,
  rooms,
  sessions,
  currentUser: user,
  onSave,
  ...props
}: ScheduleSessionDialogProps) {
  const t = useTranslation()
  const { deletedId, find } = useDeletedRecord()
  // Once the opened session is known to be deleted, the dialog goes on as one for a new session:
  // title, button, checks and saving all follow from this null.
  const stored = opened && getScheduledSessionId(opened) === deletedId ? null : opened
  const form = useForm({ firstFocus: 'title' })
  // Besides the first values, it makes the drafts that save compares, so the newest and the opened
  // session are both brought into the shape of the edited one. A typed but unadded address is
  // never part of a stored session and starts out empty.
  const draftOf = (session: SessionRecord | null): MeetingDraft => {
    const start = { type: props.defaultSessionType, day: props.prefilledDate, rooms, user }
    return {
      ...(session ? meetingFormFromSession(session, user) : meetingFormDefaults(start)),
      typedInvitee: NO_INVITEE,
    }
  }
  const draft = useFormDraft(() => draftOf(stored), form.clear)
  const { values } = draft
  const streaming = useStreamingFields(draft, { isNew: !stored })
  const words = WORDS[kindOfType(values.session_type)]
  // A meeting that is over takes place again once it repeats.
  const closed = stored ? describeClosed({ ...stored, recurringEvent: values.recurringEvent }) : ''
  // A session that is over is not checked for a clash. The result only feeds the note at the room
  // field; save doesn't ask for it.
  const clash = closed ? undefined : findRoomClash(values, { stored, sessions, rooms })

  // Checks first and stops at the first fault, before any request is sent.
  function save() {
    // An address that was typed but not added is meant to be invited.
    const { list: invitees, error } = addInvitee(values.invitees, values.typedInvitee)
    const fault = findMeetingFault(values, { stored, rooms })
    if (fault) return form.report(fault)
    // Only an invalid address stops the saving. With any other error the list that addInvitee
    // returned is used as it is.
    if (error === INVALID_ADDRESS) return form.report({ field: 'invitee', message: error })
    void form.run(async () => {
      // The payload needs the settings that this returns, so the destinations are stored first. If
      // that fails, the session is not written.
      const edited = { ...values, invitees, streaming_settings: await streaming.saveDestinations() }
      // A colleague may have changed the session while the dialog was open. If nothing comes back,
      // the opened version is used; for a new session this is null and nothing is requested.
      const newest = stored && ((await find(getScheduledSessionId(stored), reloadSession(stored))) ?? stored)
      // The draft as opened shows which fields the host touched. If the host changed just the
      // title and a colleague moved the start, the title differs from the opened draft and the
      // start does not, so the colleague's start can stand.
      const current = newest ? layEditsOver(draftOf(newest), edited, draftOf(stored)) : edited
      // The payload is built against the newest version, but onSave gets the session as the host
      // knew it.
      await onSave(buildMeetingPayload(current, { stored: newest, rooms }, user), stored)
    }, text('Failed to schedule. Please try again.'))
  }

  // Cancel has the type button, since a press would otherwise submit the form. The save button is
  // disabled while a save runs, which keeps a second press from storing the session twice.
  return (
    <EditorDialog
      type={values.session_type}
      title={t(stored ? words.editTitle : words.newTitle)}
      description={
        stored
          ? t(closed) ||
            t(
              'Invited people are told when you change the time, the title, the description or the room, and when they have to register.',
            )
          : t('Pick a time and invite your guests.')
      }
      form={form}
      leave={draft.leave}
      onClose={props.onClose}
      onCloseAutoFocus={props.onCloseAutoFocus}
      onSubmit={save}
      footer={
        <>
          <DialogClose asChild>
            <Button type="button" variant="outline">
              {t('Cancel')}
            </Button>
          </DialogClose>
          <Button disabled={form.isBusy}>
            {form.isBusy && <Spinner />}
            {stored ? t('Save Changes') : t(words.create)}
          </Button>
        </>
      }
    >
      <MeetingEditForm
        values={values}
        set={draft.set}
        form={form}
        streaming={streaming}
        rooms={rooms}
        clash={clash && scheduledSessionTitle(clash)}
        isNew={!stored}
        isClosed={closed !== ''}
      />
    </EditorDialog>
  )
}

/** Creates or edits a meeting or a live stream. It starts afresh when it opens and when it is given another session. */
export const ScheduleSessionDialog = (props: ScheduleSessionDialogProps) =>
  props.isOpen && <OpenDialog key={getScheduledSessionId(props.meeting ?? {})} {...props} />
