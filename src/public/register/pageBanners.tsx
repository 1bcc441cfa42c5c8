import { CloudOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { Button } from '@/components/ui/Button'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { sessionNounOf } from '../model/page/sessionNoun'
import { buildPostEventReplayPath } from '../model/replay/replayPaths'
import { REGISTRATION_FORM_ID } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { ReplayAccessNotice } from '../replay/ReplayAccessNotice'

/** A line above a landing page. On a phone it scrolls away, for it would cover the form. */
export function PageBanner({
  link,
  children,
}: {
  link?: { label: string; address: string }
  children: ReactNode
}) {
  return (
    <div
      role="status"
      className="dark top-0 z-20 flex flex-wrap items-center justify-center gap-x-4 gap-y-2 border-b bg-card px-4 py-3 text-center text-foreground sm:sticky"
    >
      <p>{children}</p>
      {link && (
        <Button asChild size="sm">
          <a href={link.address}>{link.label}</a>
        </Button>
      )}
    </div>
  )
}

/**
 * Where "Join Now" leads while an event is live that asks for a registration. Its plain link refuses
 * everybody; the form registers them, or mails them their own.
 */
export const TO_THE_FORM = `#${REGISTRATION_FORM_ID}`

/** Says of an event that is over how it stands with its replay. */
export function EndedBanner({ event, eventState: state }: Pick<LandingProps, 'event' | 'eventState'>) {
  const t = useTranslation()
  if (!state.is_ended) return null
  const webinarId = event.registration_target_id || event.id || ''
  const address = buildPostEventReplayPath(webinarId, state.replay_access, state.replay_share_token)
  const isExpired = state.replay_status === 'ready' && !state.can_watch_replay
  return (
    <PageBanner link={state.can_watch_replay ? { label: t('Watch the replay'), address } : undefined}>
      <ReplayAccessNotice
        webinarId={webinarId}
        replayStatus={isExpired ? 'unavailable' : state.replay_status}
        replayAccess={state.replay_access}
        replayShareToken={state.replay_share_token}
        replaySignupOpen={state.replay_signup}
        isReplayOver={state.is_replay_over}
        noun={sessionNounOf(event)}
      />
    </PageBanner>
  )
}

/** Shown if the event could not be loaded but may exist. The page tries again by itself. */
export function NotLoadedYet({ error, retry }: { error: unknown; retry: () => unknown }) {
  const t = useTranslation()
  // A request that waits for the network has no error yet.
  const reason = translateErrorMessage(t, error instanceof Error ? error.message : 'Network error')
  return (
    <StateCardPage
      Icon={CloudOff}
      title={t('We could not load this event yet')}
      body={reason || t('Something went wrong. Please try again.')}
    >
      <Button size="lg" onClick={() => void retry()}>
        {t('Try again')}
      </Button>
    </StateCardPage>
  )
}
