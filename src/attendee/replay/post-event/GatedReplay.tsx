import { Pause, Play } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Navigate } from 'react-router'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { statusOf } from '@/lib/api/ApiError'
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
import { formatEventDay, WelcomeBack } from './replayCards'
import { replaySourceOf } from './replayEntry'

interface OfWebinar {
  webinar: AnyRecord
  webinarId: string
}

type Step =
  | { at: 'checking'; pass: ReplayPass }
  | { at: 'form' }
  /** A series has a replay only after its last date: until then its page names the next one. */
  | { at: 'series' }
  | { at: 'watching'; admission: ReplayAdmission }

const askForSource = async (webinarId: string, pass: ReplayPass) =>
  replaySourceOf(await webinarsApi.verifyReplayAccess({ webinarId, ...pass }))

function ReplayPlayer({ webinar, webinarId, admission }: OfWebinar & { admission: ReplayAdmission }) {
  const t = useTranslation()
  const { source, ...pass } = admission
  const [core] = useState(() => new MediaCore())
  const video = useLive(core.state, (state) => state.video)
  const isPlaying = useLive(core.state, (state) => state.isPlaying)
  useEffect(() => {
    if (video) core.play()
  }, [video, core])
  const host = firstFilledText(webinar, 'host_name_display', 'host_name')
  const day = formatEventDay(readEventStart(webinar))
  const byline = [host && t('Hosted by {name}', { name: host }), day].filter(Boolean).join(' · ')
  return (
    <ReplayFrame className="max-w-5xl" label={t('Replay')}>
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

/** A replay for registrants. The form asks only if neither their link nor this tab knows them. */
export function GatedReplay({ registrationToken, ...props }: OfWebinar & { registrationToken: string }) {
  const { webinar, webinarId } = props
  const [step, setStep] = useState<Step>(() => {
    const email = readReplayAccessEmail(webinarId)
    const isKnown = registrationToken !== '' || email !== ''
    if (!isKnown || asksPasscode(webinar)) return { at: 'form' }
    return { at: 'checking', pass: registrationToken ? { registrationToken } : { email } }
  })
  const known = step.at === 'checking' ? step.pass : null
  useEffect(() => {
    async function welcomeBack(pass: ReplayPass) {
      try {
        const source = await askForSource(webinarId, pass)
        if (source) return setStep({ at: 'watching', admission: { ...pass, source } })
      } catch (error) {
        const isYetToEnd = statusOf(error) === 409
        if (isYetToEnd && pass.registrationToken) return setStep({ at: 'series' })
      }
      if (pass.email) clearReplayAccessEmail(webinarId)
      setStep({ at: 'form' })
    }
    if (known) void welcomeBack(known)
  }, [known, webinarId])

  if (step.at === 'checking') return <WelcomeBack />
  if (step.at === 'series') return <Navigate replace to={registerPageUrl(webinarId)} />
  if (step.at === 'watching') return <ReplayPlayer {...props} admission={step.admission} />
  return <ReplayAccessForm {...props} onAdmitted={(admission) => setStep({ at: 'watching', admission })} />
}
