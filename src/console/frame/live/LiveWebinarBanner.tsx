/*
 * Shows the first of the agenda's webinar alerts with a button that opens its start address and,
 * for users who may, one that marks it as ended. Status, start and the agenda's clock yield isLive
 * and isToCome, which shape the labels, the right to end and the warning in the confirm dialog.
 * Marking runs only after that dialog is confirmed. Further alerts show up as a number in the
 * headline.
 */
import { Check, Play, Siren, Video } from 'lucide-react'
import { useNavigate } from 'react-router'
import { ownsEvent } from '@protocol/eventOwners'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { isLiveSessionStatus } from '@/dashboard/sessions/sessionRecord'
import { canManageSessionRoom } from '@/dashboard/sessions/sessionRoles'
import { sessionStartTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import type { ScheduledSession } from '@/dashboard/sessions/webinarStarts'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { getUserId } from '@/lib/session/user'
import { formatTimeOfDay } from '@/lib/time/formats'
import { useWorkspace } from '../../access/WorkspaceProvider'
import { markSessionEnded, useAgenda } from '../../data/sessions'
import { pathInApp } from '../../launch/decideLaunch'
import { Eyebrow } from '../marks'

function headlineOf({ title, start }: ScheduledSession, othersCount: number, t: Translate): string {
  // An empty time falls back to the word for now, so the headline never ends in a bare "at".
  const time = formatTimeOfDay(start, { english: 'en-US' }) || t('now')
  const headline = t('{title} at {time}', { title, time })
  if (othersCount === 0) return headline
  // With three alerts, othersCount is 2 and the headline ends in "· 2 more soon".
  return `${headline} · ${othersCount === 1 ? t('1 more soon') : t('{count} more soon', { count: othersCount })}`
}

/**
 * A live status wins, whatever isToCome says. The other two texts differ in what the user has to
 * know: before the start, registrants are shut out without being told; after it, people may
 * already be in the room.
 */
function describeEnding({ status }: ScheduledSession, isToCome: boolean): string {
  if (isLiveSessionStatus(status))
    return text(
      'This clears it from live/start alerts. The webinar goes on in its room, and people can still join it.',
    )
  return isToCome
    ? text(
        'This clears it from live/start alerts. Registrants can no longer join it, and nobody tells them. To let them know, cancel it under Sessions instead.',
      )
    : text(
        'This clears it from live/start alerts. Registrants can no longer join it. Whoever is in the room stays.',
      )
}

/**
 * The banner keys this button by the webinar's id, so a busy state does not pass to the next
 * webinar when the first alert changes.
 */
function MarkEndedButton({ webinar, isToCome }: { webinar: ScheduledSession; isToCome: boolean }) {
  const t = useTranslation()
  const { client } = useWorkspace()
  const mark = useAction(() => markSessionEnded(client, webinar))
  // A dialog that is declined ends here, before any request is made.
  async function askAndMark() {
    const isConfirmed = await confirmDialog({
      title: text('Mark as ended?'),
      description: describeEnding(webinar, isToCome),
      subject: webinar.title,
      badge: text('Session status'),
      confirmLabel: text('Mark as ended'),
      cancelLabel: text('Keep active'),
      tone: 'warning',
      icon: 'warning',
    })
    if (isConfirmed) await mark.run()
  }
  return (
    <Button variant="outline" size="sm" disabled={mark.isBusy} onClick={() => void askAndMark()}>
      <Check aria-hidden />
      {mark.isBusy ? t('Marking…') : t('Mark ended')}
    </Button>
  )
}

/** The alarm under the header while a webinar is live or about to start. */
export function LiveWebinarBanner() {
  const t = useTranslation()
  const navigate = useNavigate()
  const { user } = useWorkspace()
  // The agenda's first alert is the one shown. An empty list leaves webinar undefined, and the
  // banner then renders nothing.
  const {
    webinarAlerts: [webinar, ...others],
    now,
  } = useAgenda()
  if (!webinar) return null
  const isLive = isLiveSessionStatus(webinar.status)
  const headline = headlineOf(webinar, others.length, t)
  // Ending it before its start calls it off.
  const isToCome = !isLive && webinar.start !== null && webinar.start > now
  // The right to manage the room is enough for a webinar that is live or overdue; one still to
  // come also needs ownership. With a start at 10:00, a colleague sees no button at 9:57 but gets
  // it from 10:00 on, as the comparison is strict. A webinar without a start counts as not to
  // come.
  const mayEnd = canManageSessionRoom(webinar, user) && (!isToCome || ownsEvent(webinar, getUserId(user)))
  return (
    <section
      aria-label={t('Webinar')}
      className="hv-alarm flex shrink-0 flex-wrap items-center gap-x-4 gap-y-2 border-b border-destructive/40 bg-destructive/12 px-4 py-2.5 md:px-6 lg:px-8"
    >
      <Siren aria-hidden className="size-5 text-destructive motion-safe:animate-breathe" />
      <div className="flex min-w-0 flex-1 basis-56 flex-wrap items-center gap-x-3 gap-y-1">
        <Eyebrow className="text-destructive">{t('Webinar')}</Eyebrow>
        <Badge variant="destructive">
          {isLive ? t('is live now') : sessionStartTimeLabel(webinar.start, now, { t })}
        </Badge>
        <p title={headline} className="line-clamp-2 font-medium wrap-anywhere">
          {headline}
        </p>
      </div>
      <div className="flex gap-2 max-sm:w-full max-sm:*:flex-1">
        {mayEnd && <MarkEndedButton key={webinar.id} {...{ webinar, isToCome }} />}
        <Button
          variant="destructive"
          size="sm"
          disabled={!webinar.startUrl}
          onClick={() => void navigate(pathInApp(webinar.startUrl))}
        >
          {isLive ? <Video aria-hidden /> : <Play aria-hidden />}
          {isLive ? t('Join Webinar') : t('Start Webinar')}
        </Button>
      </div>
    </section>
  )
}
