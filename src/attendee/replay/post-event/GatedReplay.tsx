import { type AnyRecord, textOf } from '@protocol/fields'
import { Pause, Play } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { clearReplayAccessEmail, readReplayAccessEmail } from '@/public/model/replay/replayAccess'
import { MediaCore } from '@/recordings/player/MediaCore'
import { VideoPlayer } from '@/recordings/player/VideoPlayer'
import { firstFilledText } from '@/recordings/record/playbackState'
import { ReplayFrame } from '../ReplayFrame'
import { asksPasscode, ReplayAccessForm, type ReplayAdmission } from './ReplayAccessForm'
import { formatEventDay, WelcomeBack } from './replayCards'
import { replaySourceOf } from './replayEntry'

interface OfWebinar {
  webinar: AnyRecord
  webinarId: string
}

type Visit =
  | { at: 'checking'; email: string }
  | { at: 'form' }
  | { at: 'watching'; admission: ReplayAdmission }

const askForSource = async (webinarId: string, email: string, passcode?: string) =>
  replaySourceOf(await webinarsApi.verifyReplayAccess({ webinarId, email, passcode }))

function ReplayPlayer({ webinar, webinarId, admission }: OfWebinar & { admission: ReplayAdmission }) {
  const t = useTranslation()
  const [core] = useState(() => new MediaCore())
  const video = useLive(core.state, (state) => state.video)
  const isPlaying = useLive(core.state, (state) => state.isPlaying)
  useEffect(() => {
    if (video) core.play()
  }, [video, core])
  const host = firstFilledText(webinar, 'host_name_display', 'host_name')
  const day = formatEventDay(webinar.scheduled_start ?? webinar.scheduledStartTime)
  const byline = [host && t('Hosted by {name}', { name: host }), day].filter(Boolean).join(' · ')
  return (
    <ReplayFrame className="max-w-5xl" label={t('Replay')}>
      <h1 className="line-clamp-3 text-2xl font-semibold tracking-tight wrap-anywhere">
        {textOf(webinar.title) || t('Session Replay')}
      </h1>
      <VideoPlayer
        core={core}
        src={admission.source}
        availability="ready"
        onSourceExpired={() => askForSource(webinarId, admission.email, admission.passcode)}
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

/** A replay for registrants: the address that this tab remembers is tried, else the form asks, then it plays. */
export function GatedReplay(props: OfWebinar) {
  const { webinar, webinarId } = props
  const [visit, setVisit] = useState<Visit>(() => {
    const email = asksPasscode(webinar) ? '' : readReplayAccessEmail(webinarId)
    return email ? { at: 'checking', email } : { at: 'form' }
  })
  const remembered = visit.at === 'checking' ? visit.email : ''
  useEffect(() => {
    async function welcomeBack(email: string) {
      const source = await askForSource(webinarId, email).catch(() => '')
      if (!source) clearReplayAccessEmail(webinarId)
      setVisit(source ? { at: 'watching', admission: { email, source } } : { at: 'form' })
    }
    if (remembered) void welcomeBack(remembered)
  }, [remembered, webinarId])

  if (visit.at === 'checking') return <WelcomeBack />
  if (visit.at === 'watching') return <ReplayPlayer {...props} admission={visit.admission} />
  return <ReplayAccessForm {...props} onAdmitted={(admission) => setVisit({ at: 'watching', admission })} />
}
