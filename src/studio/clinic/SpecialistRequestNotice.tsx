/*
 * Decides which notice about a specialist each person in the visit sees. One reading of the
 * handoff is shared out by role: the specialist sees nothing, someone with standing in the room
 * gets the doctor's controls, and the others get a status line. When the patient has to choose,
 * the room is asked over the socket whether this person may do so, and until it agrees they see
 * the status line as well.
 */
import { Stethoscope } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { PatientChoice, WarmHandoff } from '@protocol/clinic'
import { checkPatientEligibility, sendPatientChoice } from '@/clinic/request/patientChoice'
import { specialistRequestStatusLine } from '@/clinic/request/statusLine'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'
import { DoctorNotice } from './DoctorNotice'
import { useVisitHandoff } from './useVisitHandoff'

function StatusLine({ handoff }: { handoff: WarmHandoff | null }) {
  const t = useTranslation()
  // A null host id means that no doctor is in charge now. An expired request is then still worth a
  // line; with a host present it is left out, and without a line nothing is drawn.
  const hasHost = useLive(useStudio().room, ({ currentHostId }) => currentHostId !== null)
  // A doctor who is there, or is back, says what comes next.
  const line = handoff?.status === 'expired' && hasHost ? null : specialistRequestStatusLine(handoff, false)
  return line && <StudioNotice icon={Stethoscope} title={t(line)} />
}

/**
 * Shown when the specialist's connection is lost and no doctor is in the call. The confirmed
 * patient decides what to do; others see that.
 */
function PatientChoiceNotice({ handoff }: { handoff: WarmHandoff }) {
  const t = useTranslation()
  const socket = useLive(useStudio().room, (room) => room.socket)
  const [isEligible, setEligible] = useState(false)
  // Starts as an aborted signal, so before a socket is there the notice counts as having no live
  // connection.
  const life = useRef(AbortSignal.abort())
  // Each socket gets its own check and its own signal. When the socket changes or the notice goes,
  // the cleanup aborts the check that was running on the old one.
  useEffect(() => {
    if (!socket) return
    const asking = new AbortController()
    life.current = asking.signal
    checkPatientEligibility(socket, asking.signal, setEligible)
    return () => asking.abort()
  }, [socket])
  const choose = useAction(
    async (choice: PatientChoice) => {
      const refusal = socket && (await sendPatientChoice(socket, choice, handoff.handoffId, life.current))
      // The ref is read again after the wait, because the notice may have gone by then. In that
      // case its signal is aborted and the refusal is dropped; otherwise throwing it puts the text
      // into the notice as choose.error.
      if (refusal && !life.current.aborted) throw new Error(refusal)
    },
    { showsErrorInPlace: true },
  )
  if (!isEligible) return <StatusLine handoff={handoff} />
  return (
    <StudioNotice
      icon={Stethoscope}
      severity="warning"
      title={t('Your specialist disconnected. What would you like to do?')}
      message={choose.error}
    >
      <Button
        variant="outline"
        size="sm"
        disabled={choose.isBusy}
        onClick={() => void choose.run('telehealth:patient-end-visit')}
      >
        {t('End the visit')}
      </Button>
      <Button
        size="sm"
        disabled={choose.isBusy}
        onClick={() => void choose.run('telehealth:patient-request-specialist')}
      >
        {t('Ask for another specialist')}
      </Button>
    </StudioNotice>
  )
}

/** A clinic visit's request for a specialist, as each person in the call has to do with it. */
export default function SpecialistRequestNotice() {
  const { room, isSpecialist } = useLive(useStudio().entry)
  const { handoff, refresh } = useVisitHandoff()
  // This return stands below the hooks because React needs them called in the same order on each
  // render.
  if (isSpecialist) return null
  if (room.standing) return <DoctorNotice {...{ handoff, refresh }} />
  return handoff?.status === 'patient_choice' ? (
    <PatientChoiceNotice handoff={handoff} />
  ) : (
    <StatusLine handoff={handoff} />
  )
}
