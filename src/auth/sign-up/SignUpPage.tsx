import { useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { appParams } from '@/lib/settings/appParams'
import { fetchInvite, isForSignUp, type TeamInviteDetails } from '../invite/fetchInvite'
import { invitePath } from '../invite/invitePath'
import { readSignInContext } from '../session/signInContext'
import { closedDoorPath } from './closedDoorPath'
import { SignUpScreen } from './SignUpScreen'

/** An invite decides what the form asks for, so it is looked up first. */
function InvitedSignUp({ token }: { token: string }) {
  const [invite, setInvite] = useState<TeamInviteDetails | null>(null)
  const [isForOtherPage, setIsForOtherPage] = useState(false)

  useEffect(() => {
    const life = new AbortController()
    void fetchInvite(token, life.signal).then((lookup) => {
      if (life.signal.aborted) return
      if (isForSignUp(lookup)) setInvite(lookup.invite)
      else setIsForOtherPage(true)
    })
    return () => life.abort()
  }, [token])

  // The invite's own page also says what is wrong with it and how to get a new one.
  if (isForOtherPage) return <Navigate to={invitePath(token)} replace />
  return <SignUpScreen key={invite ? 'ready' : 'loading'} inviteToken={token} invite={invite} />
}

/** Makes an account, if sign-up is open. On an agency's own site, only invited people can. */
export default function SignUpPage() {
  const { search } = useLocation()
  const { isWhiteLabeled } = useBranding()
  const invite = new URLSearchParams(search).get('invite')
  const isInvited = invite || readSignInContext(search).roleInvite
  if (appParams.studioSignupDisabled || (isWhiteLabeled && !isInvited))
    return <Navigate to={closedDoorPath(search)} replace />
  return invite ? <InvitedSignUp key={invite} token={invite} /> : <SignUpScreen />
}
