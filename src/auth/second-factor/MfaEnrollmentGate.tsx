/*
 * Chooses between two boxes on one page: EnrollmentBox until useEnrollment has a challenge, then
 * MfaChallengeDialog, which gets its callbacks from `step`. Keying the dialog by the challenge's
 * id gives a new challenge a fresh dialog without leftover input.
 */
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { DoorPage } from '../frame/DoorPage'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'
import { EnrollmentBox } from './enrollment/EnrollmentBox'
import { GraceDialog } from './enrollment/GraceDialog'
import { useEnrollment, type EnrollmentWays } from './enrollment/useEnrollment'
import { MfaChallengeDialog } from './MfaChallengeDialog'

/** Lets nobody past without a proven phone; with `onClose` it can be put off. */
export function MfaEnrollmentGate(props: EnrollmentWays) {
  const { name } = useBranding()
  const enrollment = useEnrollment(props)
  const { challenge, step, postpone } = enrollment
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
        <EnrollmentBox enrollment={enrollment} isGrace={isGrace} />
      )}
    </DoorPage>
  )
  // Escape postpones only while no challenge is open. Once there is one, GraceDialog gets no
  // handler, so this key cannot put off an enrollment that is under way.
  return isGrace ? <GraceDialog onEscape={challenge ? undefined : postpone}>{page}</GraceDialog> : page
}
