/*
 * Shows the doctor where the request for a specialist stands and offers the actions that fit. The
 * handoff comes from the parent, while the specialist at the door comes from the waiting room's
 * store, so the two can change independently. After a cancellation or a new request the parent's
 * refresh reads the handoff again; admitting goes through the waiting room instead.
 */
import { Stethoscope } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { WarmHandoff } from '@protocol/clinic'
import { cancelWarmHandoff, warmHandoffErrorMessage } from '@/clinic/handoffApi'
import HandoffHistoryButton from '@/clinic/history/HandoffHistoryButton'
import { PatientPicker } from '@/clinic/request/PatientPicker'
import { PatientPickerDialog } from '@/clinic/request/PatientPickerDialog'
import { specialistRequestStatusLine } from '@/clinic/request/statusLine'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import {
  observeSpecialistReopen,
  SPECIALIST_ACTIVE_STATUSES,
  SPECIALIST_REOPENED_NOTICE,
  SPECIALIST_WAITING_STATUSES,
} from '@/lib/studio/specialistRequest'
import { toast } from '@/lib/toasts/toast'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

/**
 * The order matters: a specialist who is waiting to be let in outranks any status, and the shared
 * status line outranks the texts below it. With no handoff and nobody waiting, the title falls
 * through to the question whether a specialist is needed, unless the status line has its own words
 * for that.
 */
function titleOf(t: Translate, handoff: WarmHandoff | null, waitingName: string | undefined): string {
  if (waitingName) return t('{name} has claimed your request and is waiting.', { name: waitingName })
  const line = specialistRequestStatusLine(handoff, true)
  if (line) return t(line)
  if (handoff?.status === 'hosting' || handoff?.status === 'waiting')
    return t('The specialist can carry on when you leave.')
  if (handoff?.status === 'reconnecting') return t('The specialist is reconnecting.')
  return handoff?.status === 'expired'
    ? t('No one claimed within 60 seconds')
    : t('Need a specialist for this visit?')
}

/**
 * Warns when a request is open again. That can't be told from one handoff alone, so each is
 * compared with what was observed of the one before.
 */
function useReopenAlert(handoff: WarmHandoff | null) {
  const t = useTranslation()
  // A ref, since remembering the last observation needs no new render.
  const seen = useRef<ReturnType<typeof observeSpecialistReopen>['observed']>(null)
  useEffect(() => {
    const { observed, alertKey } = observeSpecialistReopen(seen.current, handoff, true)
    seen.current = observed
    if (alertKey) toast.warning(t(SPECIALIST_REOPENED_NOTICE))
  }, [handoff, t])
}

/**
 * The doctor's notice about a request for a specialist. The doctor can ask, withdraw the request,
 * and admit the specialist.
 */
export function DoctorNotice({ handoff, refresh }: { handoff: WarmHandoff | null; refresh: () => void }) {
  const t = useTranslation()
  const { entry, room, waitingRoom } = useStudio()
  const { key: roomId, name: roomName } = useLive(entry, (entered) => entered.room)
  const sessionId = useLive(room, ({ liveSessionId }) => liveSessionId)
  // Takes the first guest who both claims the handoff and is still pending. Once admitted, the
  // guest no longer matches, and the name in the title and the button to admit go together.
  const waitingSpecialist = useLive(waitingRoom.store, ({ waitingParticipants }) =>
    waitingParticipants.find((guest) => guest.isHandoffClaimant && isWaitingGuestPending(guest)),
  )
  const [isPicking, setPicking] = useState(false)
  // Made once and kept here, outside the dialog, so that closing the dialog doesn't discard the
  // picker. A request still under way goes on disabling the button through isBusy.
  const [picker] = useState(() => new PatientPicker(roomId, (message) => toast.error(t(message))))
  const isAsking = useLive(picker.state, ({ isBusy }) => isBusy)
  // The effect does nothing but return picker.close as its cleanup, so the picker is closed when
  // the notice goes away, not when it appears.
  useEffect(() => picker.close, [picker])
  useReopenAlert(handoff)

  const cancelSpecialistRequest = useAction(async (handoffId: string) => {
    try {
      await cancelWarmHandoff(roomId, handoffId)
    } catch (error) {
      // Turns the failure into words for the doctor and keeps the original error as its cause.
      throw new Error(warmHandoffErrorMessage(error), { cause: error })
    } finally {
      // Reads again after a failure too: the request may have been claimed or have run out in the
      // meantime, and the notice should then show that.
      refresh()
    }
  })
  const admitWaitingSpecialist = useAction(async (odId: string) => {
    const { ok, message } = await waitingRoom.admitParticipant(odId)
    // A refusal comes back as a result, not as an exception, so it is thrown here to make the
    // action fail. Only an explicit false counts; a result without ok passes as success. An empty
    // message gives way to the general one.
    if (ok === false) throw new Error(message || text('Could not admit the specialist. Try again.'))
  })

  const status = handoff?.status ?? ''
  return (
    <StudioNotice icon={Stethoscope} title={titleOf(t, handoff, waitingSpecialist?.odName)}>
      <HandoffHistoryButton inCall {...{ roomId, roomName, sessionId }} />
      {handoff && SPECIALIST_WAITING_STATUSES.includes(status) && (
        <Button
          variant="outline"
          size="sm"
          disabled={cancelSpecialistRequest.isBusy}
          onClick={() => void cancelSpecialistRequest.run(handoff.handoffId)}
        >
          {t('Cancel request')}
        </Button>
      )}
      {waitingSpecialist && (
        <Button
          size="sm"
          disabled={admitWaitingSpecialist.isBusy}
          onClick={() => void admitWaitingSpecialist.run(waitingSpecialist.odId)}
        >
          {t('Admit specialist')}
        </Button>
      )}
      {!SPECIALIST_ACTIVE_STATUSES.includes(status) && (
        <Button variant="outline" size="sm" disabled={isAsking} onClick={() => setPicking(true)}>
          {t('Request Specialist')}
        </Button>
      )}
      {isPicking && (
        <PatientPickerDialog picker={picker} onRequested={refresh} onClose={() => setPicking(false)} />
      )}
    </StudioNotice>
  )
}
