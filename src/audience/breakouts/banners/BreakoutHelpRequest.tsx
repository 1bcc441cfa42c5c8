/*
 * Lets somebody in a breakout room ask the host for help and take the request back. The room
 * record decides which of the two views shows, while local state only tracks a request that is
 * still on its way. Both actions run through one helper, which waits for the outcome and shows a
 * failure that fits the action. The control is mounted anew for each stay in a room, so a late
 * answer cannot touch the next stay.
 */
import { Hand, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import type { Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { requestWithAck, showFailure, type AckOutcome } from '../requestWithAck'
import './banners.css'

/**
 * Every outcome except done needs a title and a description, so a new kind of failure does not
 * compile until both tables cover it.
 */
type Failures = Record<Exclude<AckOutcome, 'done'>, readonly [title: string, description: string]>

const ASKING_FAILURES: Failures = {
  offline: [text('Help request not sent'), text('Reconnect to the meeting before asking for help.')],
  timedOut: [
    text('Help request not confirmed'),
    text("We couldn't confirm your help request reached the host. Try again."),
  ],
  refused: [text('Help request not sent'), text('Your help request could not be sent. Try again.')],
}

/**
 * After a timeout or a refusal alike, the message says only that the cancel is unconfirmed. When
 * offline, the text can say that the request is still open.
 */
const CANCEL_UNCONFIRMED = [
  text('Cancel not confirmed'),
  text("We couldn't confirm your cancel. Try again."),
] as const

const CANCELLING_FAILURES: Failures = {
  offline: [
    text('Help request still open'),
    text('Reconnect to the meeting before cancelling your help request.'),
  ],
  timedOut: CANCEL_UNCONFIRMED,
  refused: CANCEL_UNCONFIRMED,
}

interface BreakoutHelpRequestProps {
  room: Live<MeetingStateValue>
  roomId: string
}

/**
 * Finds this person among the room's members. A falsy agoraUid falls back to participantId, and
 * the id is made a string to match odId. Without a session, room or member entry, joinedAt is
 * undefined and nothing counts as requested.
 */
function readOwnHelpState({ breakoutSession, agoraUid, participantId }: MeetingStateValue, roomId: string) {
  const ownId = String(agoraUid || participantId)
  const members = breakoutSession?.rooms.find((one) => one.roomId === roomId)?.participants
  const own = members?.find(({ odId }) => odId === ownId)
  return { ownId, joinedAt: own?.joinedAt, isRequested: !!own?.helpRequestedAt }
}

/** The control for one stay in a room. An answer that arrives after the stay shows nothing. */
function HelpControl({
  room,
  roomId,
  ownId,
  joinedAt,
  isRequested,
}: BreakoutHelpRequestProps & ReturnType<typeof readOwnHelpState>) {
  const t = useTranslation()
  const socket = useLive(room, (value) => value.socket)
  const meetingId = useLive(room, (value) => value.meetingId ?? '')
  const [step, setStep] = useState<'sending' | 'cancelling' | null>(null)
  // A ref and not state, because take has to read the current value after its await, when the
  // values of its own render may be old.
  const isStaying = useRef(true)

  useEffect(() => {
    const onResolved = (notice: { roomId: string; odId: string }) => {
      // The notice names a room and a person, and both must match before the toast appears.
      if (notice.roomId === roomId && notice.odId === ownId) toast(t('The host has seen your help request.'))
    }
    // The cleanup also runs when the socket or the translation changes while the control stays
    // mounted. Without setting this again, later answers would be dropped and the button would
    // stay disabled.
    isStaying.current = true
    socket?.on('breakout:help-resolved', onResolved)
    return () => {
      isStaying.current = false
      socket?.off('breakout:help-resolved', onResolved)
    }
  }, [socket, roomId, ownId, t])

  // The step is set before waiting, which disables the button against a second click. After the
  // stay has ended, neither the state nor a toast is touched.
  const take = async (next: typeof step, request: Promise<AckOutcome>, failures: Failures) => {
    setStep(next)
    const outcome = await request
    if (!isStaying.current) return
    setStep(null)
    if (outcome !== 'done') showFailure(t(failures[outcome][0]), t(failures[outcome][1]))
  }
  // The request carries joinedAt, so nothing is sent until the room lists this person as a member.
  const ask = () =>
    joinedAt &&
    void take(
      'sending',
      requestWithAck(socket, 'breakout:request-help', { meetingId, roomId, joinedAt }),
      ASKING_FAILURES,
    )
  const cancel = () =>
    void take(
      'cancelling',
      requestWithAck(socket, 'breakout:cancel-help', { meetingId }),
      CANCELLING_FAILURES,
    )

  // While a cancel is under way the requested view stays, even if the room has already dropped the
  // request, so its spinner remains until the answer comes.
  if (!isRequested && step !== 'cancelling') {
    return (
      <Button variant="ghost" size="sm" className="text-sm" disabled={!!step || !joinedAt} onClick={ask}>
        {step ? <Spinner /> : <Hand aria-hidden />}
        {t('Ask for help')}
      </Button>
    )
  }
  return (
    <div role="status" className="flex shrink-0 items-center gap-1.5 pl-3 font-medium text-stage-warning">
      <Hand aria-hidden className="hv-waving-hand size-4" />
      {t('Help requested')}
      <Button
        variant="ghost"
        size="icon"
        className="size-8 text-white"
        aria-label={t('Cancel help request')}
        disabled={!!step}
        onClick={cancel}
      >
        {step === 'cancelling' ? <Spinner /> : <X aria-hidden />}
      </Button>
    </div>
  )
}

/** "Ask for help" inside a breakout room. Only the room says whether a request is open. */
export function BreakoutHelpRequest({ room, roomId }: BreakoutHelpRequestProps) {
  const helpState = useLive(room, (value) => readOwnHelpState(value, roomId))
  // Coming back to the same room gives a new joinedAt and so a new key, which resets the pending
  // step.
  return <HelpControl key={`${roomId}:${helpState.joinedAt}`} room={room} roomId={roomId} {...helpState} />
}
