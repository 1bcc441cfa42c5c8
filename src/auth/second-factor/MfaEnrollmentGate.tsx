import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { DoorPage } from '../frame/DoorPage'
import { EnrolmentBox } from './enrolment/EnrolmentBox'
import { GraceDialog } from './enrolment/GraceDialog'
import { useEnrolment, type EnrolmentWays } from './enrolment/useEnrolment'
import { MfaChallengeDialog } from './MfaChallengeDialog'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'

export type MfaEnrollmentGateProps = EnrolmentWays

/** Lets nobody past without a proven phone; with `onClose` it can be put off. */
export function MfaEnrollmentGate(props: MfaEnrollmentGateProps) {
  const { name } = useBranding()
  const enrolment = useEnrolment(props)
  const { challenge, step, postpone } = enrolment
  const isGrace = !!props.onClose
  const page = (
    <DoorPage title={name} isLogoOptional={!!challenge}>
      {challenge ? (
        <MfaChallengeDialog
          key={challenge.id}
          challenge={challenge}
          authSessionOptions={AUTH_SESSION_OPTIONS}
          {...step}
        />
      ) : (
        <EnrolmentBox enrolment={enrolment} isGrace={isGrace} />
      )}
    </DoorPage>
  )
  return isGrace ? <GraceDialog onEscape={challenge ? undefined : postpone}>{page}</GraceDialog> : page
}
