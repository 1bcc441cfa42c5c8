/*
 * Leads a person from the door, perhaps through the waiting room, into a live room and back. The
 * page holds the seat: without one it shows `LabDoor`, with a waiting one the lobby, and with a
 * taken one a `MeetingStateProvider` around `Room`. Inside, `Room` lays out the panels and passes
 * one press log to those that act. When the meeting state reports an end, a notice replaces the
 * panels, and leaving clears the seat, which leads back to the door.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import { answerAskDoor } from '../client/connection/answerAskDoor'
import type { MeetingStateValue } from '../client/MeetingStateValue'
import { MeetingStateProvider } from '../MeetingStateProvider'
import { useMeetingState } from '../useMeetingState'
import { LabChat } from './LabChat'
import { LabControls, LabPresses } from './LabControls'
import { LabDoor } from './LabDoor'
import { LabHeader } from './LabHeader'
import { LabPeople } from './LabPeople'
import type { LabSeat } from './labSeat'
import { LabStage } from './LabStage'
import { useIsManager } from './useIsManager'
import { usePressLog } from './usePressLog'

/** The waiting room is built on the room, not the other way round: this page only borrows its two sides. */
const LabLobby = lazy(() => import('@/entry/waiting-room/lab/LabLobby'))
/**
 * Loaded when first rendered, which happens only for a manager; the `Suspense` around it shows
 * nothing until then.
 */
const LabWaitingGuests = lazy(() => import('@/entry/waiting-room/lab/LabWaitingGuests'))

/**
 * A reason that is not listed is shown as the room sent it.
 */
const LEFT_BECAUSE: Readonly<Record<string, string>> = {
  removed_by_host: 'The host has removed you from the room.',
  banned_by_host: 'The host has removed you from the room for good.',
  'joined-from-another-device': 'You have joined from another page.',
}

/** Says why there is no room to show; null while there is one. */
const readEnd = (room: MeetingStateValue): string | null => {
  // The most specific cause is read first: somebody who was removed reads that, even if the
  // meeting has ended since.
  const { forceDisconnectDetails, isMeetingEnded, admissionBlockedReason } = room
  if (forceDisconnectDetails)
    return LEFT_BECAUSE[forceDisconnectDetails.reason] ?? `The room says: ${forceDisconnectDetails.reason}`
  if (isMeetingEnded) return 'The meeting has ended.'
  // With no blocking reason, `&&` hands the null on, and null is what tells `Room` to draw the
  // panels.
  return admissionBlockedReason && `The room does not let you in: ${admissionBlockedReason}`
}

function Room({ onLeave }: { onLeave: () => void }) {
  // The log lives here, above the panels, so that controls, people, stage and waiting guests write
  // into the same list that `LabPresses` shows. It is gone once the room is left.
  const [presses, showPress] = usePressLog()
  const end = useMeetingState(readEnd)
  const isManager = useIsManager()
  if (end !== null)
    return (
      <main className="grid min-h-dvh place-items-center">
        <NoticePanel title={end} severity="info">
          <Button onClick={onLeave}>Back to the door</Button>
        </NoticePanel>
      </main>
    )
  return (
    <div className="flex min-h-dvh flex-col lg:h-dvh">
      <LabHeader onLeave={onLeave} />
      {/* On a phone the columns dissolve, and what people use most comes first. */}
      <main className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] content-start gap-4 p-4 sm:p-6 lg:grid-cols-[18rem_minmax(0,1fr)_21rem] lg:content-stretch">
        <div className="contents min-h-0 flex-col gap-4 lg:flex">
          <LabPeople showPress={showPress} />
          {isManager && (
            <Suspense>
              <LabWaitingGuests showPress={showPress} />
            </Suspense>
          )}
        </div>
        <div className="contents min-h-0 flex-col gap-4 lg:flex lg:overflow-y-auto">
          <LabStage showPress={showPress} />
          <div className="order-2 grid shrink-0 gap-4 lg:order-none xl:grid-cols-2">
            <LabControls showPress={showPress} />
            <LabPresses presses={presses} />
          </div>
        </div>
        <LabChat />
      </main>
    </div>
  )
}

/** `/__room`: a live room before the Studio shows it. Open it in two windows. */
export default function RoomLabPage() {
  const { user } = useAuth()
  const [seat, setSeat] = useState<LabSeat | null>(null)
  // At most one of the two seats is set: the door, which sets this one, is shown only while both
  // are null, and `enter` clears it.
  const [waitingSeat, setWaitingSeat] = useState<LabSeat | null>(null)
  // Runs while a seat is taken. What `answerAskDoor` returns becomes the effect's cleanup, called
  // when the seat changes or the page goes away.
  useEffect(() => (seat ? answerAskDoor(seat) : undefined), [seat])

  // The lobby may also call this with null: both seats are then empty and the door is shown again.
  const enter = (next: LabSeat | null) => {
    setSeat(next)
    setWaitingSeat(null)
  }
  if (waitingSeat)
    return (
      <Suspense>
        <LabLobby seat={waitingSeat} onEnter={enter} />
      </Suspense>
    )
  if (!seat) {
    const hostName = user?.name ?? user?.full_name ?? user?.email ?? null
    return <LabDoor hostName={hostName} onEnter={enter} onWait={setWaitingSeat} />
  }
  // The provider knows the name as `participantName`, so it is taken out and the rest of the seat
  // is spread as it is. Anybody signed in is passed as host.
  const { name, ...ids } = seat
  return (
    <MeetingStateProvider
      {...ids}
      participantName={name}
      accountUserId={getUserId(user) || null}
      isHost={!!user}
    >
      <Room onLeave={() => setSeat(null)} />
    </MeetingStateProvider>
  )
}
