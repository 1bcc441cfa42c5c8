import { type AnyRecord, firstText, recordOf, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { SignInPrompt } from '@/entry/status-screens/SignInPrompt'
import { StudioGateScreen } from '@/entry/status-screens/StudioGateScreen'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { useTranslation } from '@/lib/language/translate'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { useRoomDoor } from '@/lib/live/roomDoor'
import { NEVER_STARTED, wasNeverStarted } from '@/public/model/event-state/eventQuestions'
import { type EventBrand, usePublicWebinar } from './usePublicWebinar'

interface BeforeStartProps {
  brand: EventBrand
  title: string
  meeting: AnyRecord
  webinar: AnyRecord | null
  address: { webinarId: string }
}

/** Where an attendee waits until the host starts. Nobody has to let them in then. */
export default function BeforeStart({ brand, title, meeting, address, ...found }: BeforeStartProps) {
  const t = useTranslation()
  useRoomDoor('nothing')
  // The host may move the start while people wait.
  const webinar = usePublicWebinar(address.webinarId, { isKeptFresh: true }).webinar ?? found.webinar
  // The link of a co-host names only the room, whose next event may be days away.
  const next = recordOf(meeting.nextShow ?? meeting.planned)
  const startLabel = useStartLabel(webinar ?? next)
  const registerHref = webinar ? '' : registerPageUrl(textOf(next.registerFor))
  const { webinarId } = address
  // Hosts who register to see the mails get here by their link, and would wait for themselves.
  const mayRunIt = !['', 'guest'].includes(textOf(meeting.role))
  const studio = buildStudioUrl({ roomId: firstText(meeting, 'id', '_id'), eventName: title, webinarId })
  return (
    <StudioGateScreen
      ownerBrand={brand.owner}
      colors={brand.colors}
      roomName={(!webinar && textOf(next.title)) || title}
      startLabel={startLabel}
      footer={
        <>
          {registerHref && (
            <Button asChild size="lg">
              <a href={registerHref}>{t('Register')}</a>
            </Button>
          )}
          {mayRunIt && <SignInPrompt returnTo={studio} className="text-center" />}
        </>
      }
      {...(wasNeverStarted(webinar) && { reason: NEVER_STARTED, next: null })}
    />
  )
}
