/*
 * Holds the dialog state of the schedule and offers the actions that its views call. An editor
 * goes from choosing a kind to the form, whose save creates or updates a session and then closes
 * it. Editing reloads the session first, and publishing falls back to editing when a draft isn't
 * ready. Requests go through the session request helpers with the shared query cache, while this
 * hook decides what opens or closes afterwards.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { ownsEvent } from '@protocol/eventOwners'
import { type AnyRecord, firstText } from '@protocol/fields'
import {
  getScheduledSessionId,
  scheduledSessionStart,
  scheduledSessionStatus,
  scheduledSessionType,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { isClassicWebinar } from './actions/scheduleRules'
import {
  createSession,
  deleteDraft,
  moveSession,
  publishSession,
  reloadSession,
  updateSession,
} from './actions/sessionRequests'
import { kindOfType, type SessionKind } from './sessionKinds'

/** What the host is making or changing: first the choice of a kind, then its form. */
export type Editor =
  | { at: 'choice'; day: string | null }
  | { at: 'form'; kind: SessionKind; session: SessionRecord | null; day: string | null; step?: number }

export interface Managed {
  id: string
  section: string
}

/**
 * Moves the focus after an editor has closed: into the manage dialog if that is open, else back to
 * the element that opened the editor.
 */
function returnFocus(event: Event, opener: Element | null) {
  // The default focus handling of the event would compete with the target chosen below.
  event.preventDefault()
  const manageDialog = document.querySelector('[data-webinar-manage-dialog]')
  // Focus that is already inside the manage dialog stays where it is.
  if (manageDialog?.contains(document.activeElement)) return
  // The opener may have left the page in the meantime, and body means that nothing had the focus.
  // In both cases the scheduler's trigger takes it.
  const back =
    opener?.isConnected && opener !== document.body
      ? opener
      : document.querySelector('[data-scheduler-trigger]')
  // An opener inside the manage dialog gets the focus back; if it lies outside, the dialog's first
  // button is used, so that focus doesn't land behind the open dialog.
  const target = manageDialog && !manageDialog.contains(opener) ? manageDialog.querySelector('button') : back
  if (target instanceof HTMLElement) target.focus({ preventScroll: true })
}

/** Which dialogs of the schedule are open, and all that a host does with a session. */
export function useScheduler(sessions: readonly SessionRecord[], onCreated?: () => void) {
  const t = useTranslation()
  const cache = useQueryClient()
  const userId = getUserId(useAuth().user)
  const [editor, setEditor] = useState<Editor | null>(null)
  // Separate from `editor`, because the manage dialog can stay open while an editor opens and
  // closes; returnFocus relies on that.
  const [managed, setManaged] = useState<Managed | null>(null)
  // Only remembers which session the host was asked about; this hook sends no cancellation.
  const [cancelling, setCancelling] = useState<SessionRecord | null>(null)
  const opener = useRef<Element | null>(null)

  function openEditor(next: Editor) {
    // Recorded only when no editor is open yet. In the step from choice to form, the active
    // element belongs to the editor that is about to change.
    if (!editor) opener.current = document.activeElement
    setEditor(next)
  }

  /** Whether a session can't be changed here. If so, tells the host why. */
  function isOutOfReach(session: SessionRecord): boolean {
    if (isClassicWebinar(session)) {
      toast.info(
        t(
          'This webinar was created in the classic scheduler. You can launch it or copy its links here; deep editing isn’t available for classic webinars yet.',
        ),
      )
    } else if (session.presenterOnly) toast.info(t('Only its host can change this webinar.'))
    return session.hostedOnly === true
  }

  async function edit(entry: SessionRecord, step?: number) {
    if (isOutOfReach(entry)) return
    // An entry of the calendar carries the start of one meeting, not that of its series.
    const listed =
      sessions.find((other) => getScheduledSessionId(other) === getScheduledSessionId(entry)) ?? entry
    // A failed reload becomes null, so the host gets a message instead of a form with possibly
    // outdated values.
    const session = await reloadSession(listed).catch(() => null)
    if (session)
      openEditor({ at: 'form', kind: kindOfType(scheduledSessionType(session)), session, day: null, step })
    else toast.error(t('Could not open this session. Please try again.'))
  }

  // Publishes a complete draft that starts in the future; otherwise it says what is missing and
  // opens the form.
  async function publish(draft: SessionRecord) {
    if (isClassicWebinar(draft)) {
      toast.info(t('Classic-scheduler webinars are already published; manage them from the dashboard.'))
      return
    }
    const start = scheduledSessionStart(draft)
    const isComplete = firstText(draft, 'title') && start && draft.room_id
    // The start must be strictly later than the server's clock: a draft for 10:00 is refused at
    // exactly 10:00. The host's own clock plays no part.
    if (isComplete && +start > serverNow()) return publishSession(cache, draft)
    toast.error(
      isComplete
        ? t('Start date and time must be in the future')
        : t('Cannot publish: Title, date, and room are required. Please edit the draft first.'),
    )
    await edit(draft)
  }

  async function save(payload: AnyRecord, stored: SessionRecord | null) {
    // Does nothing unless a form is open, which also lets `editor.kind` be read further down.
    if (editor?.at !== 'form') return
    if (stored) {
      // The form closes only after the update succeeded; a rejection reaches the caller and leaves
      // it open with its input.
      await updateSession(cache, getScheduledSessionId(stored), payload, stored)
      return setEditor(null)
    }
    const id = await createSession(cache, payload)
    // The form is gone before the page moves on, or it would ask whether to discard what it has just saved.
    flushSync(() => setEditor(null))
    // `editor` is still the value from the render that made this function, so its kind is readable
    // even though the state was just cleared. A new webinar goes straight on to its manage dialog.
    if (editor.kind === 'webinar' && id) setManaged({ id, section: 'overview' })
    onCreated?.()
  }

  function manage(session: SessionRecord, section = 'overview') {
    if (!isOutOfReach(session)) setManaged({ id: getScheduledSessionId(session), section })
  }

  return {
    editor,
    managed,
    cancelling,
    setManaged,
    choose: (day: string | null = null) => openEditor({ at: 'choice', day }),
    create: (kind: SessionKind, day: string | null = null) =>
      openEditor({ at: 'form', kind, session: null, day }),
    closeEditor: () => setEditor(null),
    // Reads the ref at the time of the event, so it gets the opener recorded last.
    returnFocus: (event: Event) => returnFocus(event, opener.current),
    save,
    manage,
    edit: (session: SessionRecord, step?: number) => void edit(session, step),
    publish: (session: SessionRecord) => void publish(session),
    // Needs both: the session is still scheduled, and the signed-in user owns it.
    mayCancel: (session: SessionRecord) =>
      scheduledSessionStatus(session) === 'scheduled' && ownsEvent(session, userId),
    askToCancel: setCancelling,
    async remove(session: SessionRecord) {
      // The manage dialog stays open when deleteDraft reports no deletion.
      if (await deleteDraft(cache, session)) setManaged(null)
    },
    move: (session: SessionRecord, day: string) => void moveSession(cache, session, day),
    async update(id: string, payload: AnyRecord) {
      const wasDeleted = id === ''
      if (wasDeleted) return setManaged({ id: await createSession(cache, payload), section: 'overview' })
      // Undefined if the session isn't in the current list; the update is sent all the same.
      const known = sessions.find((session) => getScheduledSessionId(session) === id)
      return updateSession(cache, id, payload, known)
    },
  }
}

export type Scheduler = ReturnType<typeof useScheduler>
