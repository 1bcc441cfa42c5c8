/*
 * Gets a registrant into a gated replay and plays it. `GatedReplay` first tries what is already
 * known, the token of a personal link or the address remembered for this webinar, and shows the
 * form when that yields no admission. Both ways end in a `ReplayAdmission`, which holds the
 * video's source together with the pass that obtained it. `ReplayPlayer` keeps that pass so that
 * it can ask for a fresh source later.
 */
import { useQuery } from '@tanstack/react-query'
import { Pause, Play } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Navigate } from 'react-router'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { isFinalRefusal, statusOf } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import { clearReplayAccessEmail, readReplayAccessEmail } from '@/public/model/replay/replayAccess'
import { MediaCore } from '@/recordings/player/MediaCore'
import { VideoPlayer } from '@/recordings/player/VideoPlayer'
import { firstFilledText } from '@/recordings/record/playbackState'
import { ReplayFrame } from '../ReplayFrame'
import { asksPasscode, ReplayAccessForm, type ReplayAdmission, type ReplayPass } from './ReplayAccessForm'
import { brandOfEvent, formatEventDay, WelcomeBack } from './replayCards'
import { replaySourceOf } from './replayEntry'

interface OfWebinar {
  webinar: AnyRecord
  webinarId: string
}

/**
 * Serves both the first admission and the renewal of an expired source, so both send the same kind
 * of request.
 */
const askForSource = async (webinarId: string, pass: ReplayPass) =>
  replaySourceOf(await webinarsApi.verifyReplayAccess({ webinarId, ...pass }))

function ReplayPlayer({ webinar, webinarId, admission }: OfWebinar & { admission: ReplayAdmission }) {
  const t = useTranslation()
  // The pass is split from the source because a renewal sends only the credentials, not the old
  // video address.
  const { source, ...pass } = admission
  // The initialiser function runs once per mount, so rerenders keep the same core and playback is
  // not reset.
  const [core] = useState(() => new MediaCore())
  const video = useLive(core.state, (state) => state.video)
  const isPlaying = useLive(core.state, (state) => state.isPlaying)
  // Playback can start only when the core has a video element, which is after the first render; a
  // replaced element starts again.
  useEffect(() => {
    if (video) core.play()
  }, [video, core])
  const host = firstFilledText(webinar, 'host_name_display', 'host_name')
  const day = formatEventDay(readEventStart(webinar))
  // Empty parts are dropped, so a missing host or day leaves no stray separator.
  const byline = [host && t('Hosted by {name}', { name: host }), day].filter(Boolean).join(' · ')
  return (
    <ReplayFrame ownerBrand={brandOfEvent(webinar)} className="max-w-5xl" label={t('Replay')}>
      <h1 className="line-clamp-3 text-2xl font-semibold tracking-tight wrap-anywhere">
        {textOf(webinar.title) || t('Session Replay')}
      </h1>
      <VideoPlayer
        core={core}
        src={source}
        availability="ready"
        onSourceExpired={() => askForSource(webinarId, pass)}
      />
      <Card className="flex items-center gap-4 p-4">
        <Button
          size="icon"
          className="size-12 shrink-0 rounded-full *:fill-current"
          aria-label={isPlaying ? t('Pause the replay') : t('Play the replay')}
          onClick={core.togglePlay}
        >
          {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
        </Button>
        <div className="min-w-0">
          <p className="font-semibold">{t("You're in. Enjoy the replay!")}</p>
          <p className="text-sm text-muted-foreground wrap-anywhere">
            {byline || t('Pause, rewind and rewatch as often as you like.')}
          </p>
        </div>
      </Card>
    </ReplayFrame>
  )
}

/** An address that opens nothing is forgotten, so the form does not offer it. */
async function admitKnown(webinarId: string, pass: ReplayPass): Promise<ReplayAdmission | null> {
  // A pass made of a link token has no email, so its failure leaves the remembered address alone.
  const forget = () => pass.email && clearReplayAccessEmail(webinarId)
  try {
    const source = await askForSource(webinarId, pass)
    if (source) return { ...pass, source }
    forget()
    return null
  } catch (error) {
    // Only a final refusal forgets the address: a 403 does, while a 503 keeps it for the next try.
    // The error is thrown on because `GatedReplay` reads its status.
    if (isFinalRefusal(error)) forget()
    throw error
  }
}

/** A replay for registrants. The form asks only if neither their link nor this tab knows them. */
export function GatedReplay({ registrationToken, ...props }: OfWebinar & { registrationToken: string }) {
  const { webinar, webinarId } = props
  // Read once per mount. `admitKnown` may clear the stored address while the query runs, and a
  // fresh read would then change the query key.
  const [email] = useState(() => readReplayAccessEmail(webinarId))
  const [typed, setTyped] = useState<ReplayAdmission>()
  const { data, error, isLoading } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['replay-admission', webinarId, registrationToken, email],
    // A link's token takes precedence over a remembered address, and the two are never sent
    // together. With a passcode to ask for, or with neither of them known, no request is made.
    queryFn: () => admitKnown(webinarId, registrationToken ? { registrationToken } : { email }),
    enabled: !asksPasscode(webinar) && (registrationToken || email) !== '',
  })
  // An admission from the form wins over the result of the silent try.
  const admission = typed ?? data
  if (admission) return <ReplayPlayer {...props} admission={admission} />
  if (isLoading) return <WelcomeBack />
  // A series has a replay only after its last date: until then its page names the next one.
  if (registrationToken && statusOf(error) === 409)
    return <Navigate replace to={registerPageUrl(webinarId)} />
  return <ReplayAccessForm {...props} onAdmitted={setTyped} />
}
