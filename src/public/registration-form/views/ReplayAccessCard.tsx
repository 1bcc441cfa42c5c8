/*
 * Tells a registered visitor where the replay stands. Without can_watch_replay the result is a
 * single notice; otherwise it is a confirmation, a link to the replay and a way to switch to
 * another address. Pressing the link also stores the visitor's address under the same webinar id
 * from which the link is built.
 */
import { ArrowRight, Play } from 'lucide-react'
import { storeReplayAccessEmail } from '../../model/replay/replayAccess'
import { noReplayText, registeredReplayNoticeText } from '../../model/replay/replayNotice'
import { buildPostEventReplayPath } from '../../model/replay/replayPaths'
import { useShownForm } from '../formContext'
import { TextButton, WideLink } from '../pieces/controls'
import { Outcome, WithEmail } from '../pieces/Outcome'

/** For a registered visitor of an event that is over. */
export function ReplayAccessCard() {
  const { t, flow, look, event, eventState, webinarId, values } = useShownForm()
  const { replay_status: status, replay_access: access, replay_share_token: token } = eventState
  if (!eventState.can_watch_replay) {
    // A replay that is over takes precedence: status, access and token choose the wording only
    // while is_replay_over is unset.
    const notice = eventState.is_replay_over
      ? noReplayText(eventState)
      : registeredReplayNoticeText(status, access, token)
    return <Outcome title={t('Registration received')}>{t(notice)}</Outcome>
  }
  // An empty webinarId falls through to event.id as well, because || skips empty strings. If no
  // address results, the link is left out and the confirmation still shows.
  const address = buildPostEventReplayPath(webinarId || event.id, access, token)
  // Otherwise, people who registered before the end would have to enter their address again.
  const keepAccess = () => storeReplayAccessEmail(webinarId || event.id || '', values.email.trim())
  return (
    <>
      <Outcome title={t('Replay access confirmed')}>{t('Press Watch Replay to get started.')}</Outcome>
      {address && (
        <WideLink href={address} onClick={keepAccess}>
          {look !== 'editorial' && <Play aria-hidden />}
          {look === 'editorial' ? t('Watch the replay') : t('Watch Replay')}
          {look === 'editorial' && <ArrowRight aria-hidden />}
        </WideLink>
      )}
      <div className="flex flex-col gap-3 text-center text-muted-foreground wrap-anywhere">
        <WithEmail sentence={t('Watching as {email}.')} email={values.email} />
        <TextButton onClick={flow.resetRegistrant}>{t('Not you? Use a different email')}</TextButton>
      </div>
    </>
  )
}
