/*
 * Turns the scheduler's state into open dialogs: the manage dialog from managed, the choice of a
 * kind or one of two editors from editor, and the cancel question from cancelling. No dialog holds
 * its own open state; each is closed by calling the scheduler. The usual path for a new session is
 * KindChoice, then scheduler.create with the chosen kind and day, then the matching editor.
 */
import { Suspense } from 'react'
import { TitledDialog } from '@/components/ui/TitledDialog'
import type { Room } from '@/dashboard/rooms/room'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useAuth } from '@/lib/session/AuthProvider'
import { formatWeekday } from '@/lib/time/formats'
import { CancelSessionDialog } from './actions/CancelSessionDialog'
import { roomsFor } from './actions/scheduleRules'
import { SessionTypeChooser } from './dialog/SessionTypeChooser'
import type { Scheduler } from './useScheduler'

/**
 * The module exports the dialog by name, while lazyPage is given modules with a default export, so
 * the import is rewrapped. ManagedWebinar has a default export and needs no wrapping.
 */
const ScheduleSessionDialog = lazyPage(async () => ({
  default: (await import('./dialog/ScheduleSessionDialog')).ScheduleSessionDialog,
}))
const WebinarScheduler = lazyPage(async () => ({
  default: (await import('../webinars/wizard/WebinarScheduler')).WebinarScheduler,
}))

const ManagedWebinar = lazyPage(() => import('./ManagedWebinar'))

export interface SchedulerDialogsProps {
  scheduler: Scheduler
  sessions: readonly SessionRecord[]
  /** The rooms that the user works in. */
  rooms: readonly Room[]
  /**
   * Only the webinar wizard receives this, as allowDedicatedRoom; the dialog for other sessions
   * does not depend on it.
   */
  canCreatePersonalWebinar: boolean
}

/**
 * The day is read at noon because a date with a time is taken as local, whereas a bare date means
 * midnight UTC: in New York the first of a month would then show as the last day of the month
 * before. A null day is passed on as it is, and the date is left for the next step.
 */
function KindChoice({ scheduler, day }: { scheduler: Scheduler; day: string | null }) {
  const t = useTranslation()
  return (
    <TitledDialog
      title={t('What would you like to schedule?')}
      description={day ? formatWeekday(new Date(`${day}T12:00`)) : t('You choose the time in the next step.')}
      onClose={scheduler.closeEditor}
      className="max-w-5xl max-sm:p-4"
      onCloseAutoFocus={scheduler.returnFocus}
    >
      <SessionTypeChooser onCreate={(kind) => scheduler.create(kind, day)} />
    </TitledDialog>
  )
}

function OpenEditor({ scheduler, sessions, rooms, canCreatePersonalWebinar }: SchedulerDialogsProps) {
  const { user } = useAuth()
  const { editor } = scheduler
  if (!editor) return null
  if (editor.at === 'choice') return <KindChoice scheduler={scheduler} day={editor.day} />

  // Properties that both editors take alike. isOpen can be constant, since the editor is mounted
  // only while the scheduler has one and closing removes it.
  const shared = {
    isOpen: true,
    rooms: roomsFor(editor.session, user, { sessions, rooms }),
    currentUser: user,
    prefilledDate: editor.day,
    onSave: scheduler.save,
    onClose: scheduler.closeEditor,
    onCloseAutoFocus: scheduler.returnFocus,
  }
  return editor.kind === 'webinar' ? (
    <WebinarScheduler
      {...shared}
      webinar={editor.session}
      delegatedRooms={shared.rooms}
      allowDedicatedRoom={canCreatePersonalWebinar}
      initialStep={editor.step}
    />
  ) : (
    <ScheduleSessionDialog
      {...shared}
      sessions={sessions}
      meeting={editor.session}
      defaultSessionType={editor.kind}
    />
  )
}

/** The dialogs of the schedule; each loads when it is first opened. */
export function SchedulerDialogs(props: SchedulerDialogsProps) {
  const { scheduler } = props
  // Each lazy dialog has its own Suspense: in a shared one, loading the editor would hide a manage
  // dialog that is already open. The cancel dialog is imported directly and needs none.
  return (
    <>
      <Suspense>{scheduler.managed && <ManagedWebinar {...props} />}</Suspense>
      <Suspense>
        <OpenEditor {...props} />
      </Suspense>
      <CancelSessionDialog session={scheduler.cancelling} onClose={() => scheduler.askToCancel(null)} />
    </>
  )
}
