/*
 * Turns the result of the rejoin check into buttons or a notice. A result with a path gives a link
 * back, "held" gives the time of return, and "stalled" gives a button to check again. Signed-in
 * people also get the dashboard once the check is done. If none of these applies, the empty row is
 * hidden.
 */
import { LogIn } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { resolveRejoinUrl } from '@/entry/links/exit/resolveRejoinUrl'
import { restoreExitRegistrationToken } from '@/entry/links/registration/exitRegistrationToken'
import { useTranslation } from '@/lib/language/translate'
import type { ExitParams } from '../exitParams'
import type { WayBack } from '../rejoin/useRejoinCheck'

export interface WayBackActionsProps {
  params: ExitParams
  /**
   * A union told apart by "at"; path, endsAt and checkAgain exist only in the variants that need
   * them.
   */
  wayBack: WayBack
  isSignedIn: boolean
}

/** The ways on from the exit page that are still valid. */
export function WayBackActions({ params: { reason, roomId }, wayBack, isSignedIn }: WayBackActionsProps) {
  const t = useTranslation()
  const navigate = useNavigate()
  // A link could be copied, so its address has no credentials. They are added when it is pressed.
  const goBack = (inviteUrl: string) => {
    // The path is resolved first and gets its registration token last, so the token exists only in
    // the address that is navigated to.
    const path = restoreExitRegistrationToken(roomId, resolveRejoinUrl({ reason, inviteUrl, roomId }))
    if (path) void navigate(path)
  }
  // Asks for the path and not for a list of states, so any variant that carries one gets the
  // button.
  const hasWayBack = 'path' in wayBack
  return (
    <div className="flex w-full flex-wrap justify-center gap-3 empty:hidden max-sm:flex-col">
      {wayBack.at === 'checking' && <div className="h-11" />}
      {hasWayBack && (
        <Button asChild size="lg" className="motion-safe:animate-fade-in">
          <a
            href={wayBack.path}
            onClick={(event) => {
              // Without this the browser would load the bare address from the href, without the
              // registration token.
              event.preventDefault()
              goBack(wayBack.path)
            }}
          >
            <LogIn aria-hidden />
            {t(wayBack.at === 'live' ? 'Rejoin session' : 'Return to room')}
          </a>
        </Button>
      )}
      {wayBack.at === 'held' && (
        <p role="status" className="w-full">
          {t('You can rejoin at {time}.', { time: wayBack.endsAt })}
        </p>
      )}
      {wayBack.at === 'stalled' && (
        <>
          <p role="status" className="w-full text-sm text-warning">
            {t('We could not check whether this session is still running.')}
          </p>
          <Button size="lg" onClick={wayBack.checkAgain}>
            {t('Check again')}
          </Button>
        </>
      )}
      {isSignedIn && wayBack.at !== 'checking' && (
        <Button asChild size="lg" variant={hasWayBack || wayBack.at === 'stalled' ? 'outline' : 'default'}>
          <Link to="/">{t('Back to dashboard')}</Link>
        </Button>
      )}
    </div>
  )
}
