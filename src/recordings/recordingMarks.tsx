/*
 * Draws the small marks that describe one recording: how far it has come, who can reach it, and
 * its basic facts. The three components are independent of each other. They take the same
 * recording, keep no state and work out what to show on each render, so a changed recording is
 * reflected as soon as it is passed in. Labels kept in constants are translated during render,
 * which lets them follow the current language.
 */
import { Calendar, Clock, Cloud, Eye, HardDrive, type LucideIcon, Ticket, Users, Video } from 'lucide-react'
import { recordOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { formatNumericDay } from '@/lib/time/formats'
import { withNames } from './record/namesIn'
import { getPartialRecordingReason } from './record/playbackState'
import { isViewOnly, type Recording } from './record/recording'
import { formatFileSize, formatRecordingDate, formatRecordingDuration } from './record/recordingFormats'
import { ACCESS_LEVELS, OPEN_TO_REGISTRANTS } from './sharing/accessLevels'

interface OfRecording {
  recording: Recording
}

/**
 * The keys are typed `unknown`, so a raw `recordingType` can be looked up without a cast. A type
 * that isn't listed gives undefined, and `RecordingFacts` copes with that.
 */
const TYPES = new Map<unknown, { Icon: LucideIcon; label: string }>([
  ['local', { Icon: HardDrive, label: text('Local HD') }],
  ['agora_cloud', { Icon: Cloud, label: text('Cloud') }],
])

/** How far a recording has come, and what is missing from it. */
export function StatusChips({ recording }: OfRecording) {
  const t = useTranslation()
  // The three states below return early, so a failed, delayed or processing recording shows one
  // badge, and its overlay and partial flags aren't looked at.
  const { status, overlay_finishing: isFinishing } = recording
  if (status === 'failed') return <Badge variant="destructive">{t('Failed{#recording}')}</Badge>
  if (status === 'delayed') return <Badge variant="warning">{t('Recording upload delayed')}</Badge>
  if (status === 'processing') return <Badge variant="warning">{t('Processing')}</Badge>
  // Compared with `true`, so a missing or odd value counts as "nothing is missing".
  const lacksOverlays = recordOf(recording.overlayRender).incomplete === true
  // Either false or the translated reason, which serves as the condition, the tooltip and the
  // spoken label alike.
  const partialReason = recording.partial === true && t(getPartialRecordingReason(recording))
  // "Ready" needs all three conditions to be absent. The others can stand side by side: a partial
  // recording that is still finishing shows "Finishing…" and "Partial", but not "Ready".
  return (
    <>
      {!isFinishing && !lacksOverlays && !partialReason && (
        <Badge variant="success">{t('Ready{#recording}')}</Badge>
      )}
      {isFinishing && (
        <Badge
          variant="secondary"
          title={t(
            'Watchable now. The meeting overlays (CTAs, elements and reactions) are still being added.',
          )}
        >
          <Spinner className="size-3" />
          {t('Finishing…')}
        </Badge>
      )}
      {lacksOverlays && (
        <Badge
          variant="warning"
          title={t(
            'Your original audio and video are complete. Some meeting overlays could not be recovered.',
          )}
        >
          {t('Some overlays missing')}
        </Badge>
      )}
      {partialReason && (
        <Badge variant="warning" title={partialReason} aria-label={`${t('Partial')}: ${partialReason}`}>
          {t('Partial')}
        </Badge>
      )}
    </>
  )
}

/** Who may see a recording and until when; for somebody else's, why the user sees it. */
export function AccessBadges({ recording }: OfRecording) {
  const t = useTranslation()
  // Leaves before the access level, expiry and replay badges, so a view-only recording shows none
  // of them.
  if (isViewOnly(recording)) {
    // A pair of badge text and tooltip. Any `viewerRole` other than 'team_admin' gets the co-host
    // wording, so a further role would need its own case here.
    const [label, title] =
      recording.viewerRole === 'team_admin'
        ? [
            t('Team admin · View only'),
            t('This recording belongs to the workspace owner. As a team admin you can open and download it.'),
          ]
        : [
            t('Co-host · View only'),
            t(
              'You co-host this webinar. The recording belongs to the webinar owner; you can open and download it.',
            ),
          ]
    return (
      <Badge variant="outline" title={title}>
        <Eye aria-hidden />
        {label}
      </Badge>
    )
  }
  // Every access type needs an entry in `ACCESS_LEVELS`: without one, this destructuring throws
  // and nothing is rendered.
  const { icon: Icon, label } = ACCESS_LEVELS[recording.access_type]
  // The expiry badge depends on this text. When it is empty there is no badge at all, not even
  // "Expired".
  const date = formatNumericDay(recording.expires_at)
  return (
    <>
      <Badge variant="outline">
        <Icon aria-hidden />
        {t(label)}
      </Badge>
      {date && (
        <Badge variant={recording.expired ? 'destructive' : 'outline'}>
          {recording.expired ? t('Expired') : t('Expires {date}', { date })}
        </Badge>
      )}
      {recording.isBackstage === true && <Badge variant="secondary">{t('Backstage')}</Badge>}
      {recording.isOfSeveral === true && (
        <Badge
          variant="warning"
          title={t(
            'Guests who came one after the other are all in this recording. Whoever has its link sees them.',
          )}
        >
          {t('Several guests')}
        </Badge>
      )}
      {recording.isRegistrantsReplay === true && (
        <Badge variant="secondary" title={t(OPEN_TO_REGISTRANTS)}>
          <Ticket aria-hidden />
          {t('Replay for registrants')}
        </Badge>
      )}
    </>
  )
}

/** When, where and with whom it was recorded, how long it is, and how large. */
export function RecordingFacts({ recording }: OfRecording) {
  const t = useTranslation()
  const { room_name, duration_seconds: seconds, participant_count: count, file_size_bytes: bytes } = recording
  // Only an explicit `false` skips the lookup; a missing flag doesn't. Without a type, the row
  // below falls back to the `HardDrive` icon and has no type label.
  const type = recording.recordingTypeKnown === false ? undefined : TYPES.get(recording.recordingType)
  const people = count === 1 ? t('1 participant') : t('{count} participants', { count })
  // Pairs of an icon and its words, where falsy words drop the row. A length of 0 seconds gives
  // false and hides the clock. In the last row, a cloud recording of 0 bytes reads "Cloud", a
  // known size adds " · " and the size, and with neither the joined text is empty, so the row goes
  // too.
  const facts: [LucideIcon, string | false | undefined][] = [
    [Calendar, formatRecordingDate(recording.recorded_at)],
    [Video, room_name && t('Room: {room_name}', { room_name })],
    [Clock, seconds > 0 && formatRecordingDuration(seconds)],
    [Users, count > 0 && withNames(people, recording.participants)],
    [
      type?.Icon ?? HardDrive,
      [type && t(type.label), bytes > 0 && formatFileSize(bytes)].filter(Boolean).join(' · '),
    ],
  ]
  // The index can serve as the key because the pairs keep their places: a hidden row leaves a gap
  // and doesn't shift the ones after it.
  return (
    <ul className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground tabular-nums">
      {facts.map(
        ([Icon, words], index) =>
          words && (
            <li key={index} className="flex min-w-0 items-center gap-1.5">
              <Icon aria-hidden className="size-3.5 shrink-0" />
              <span className="truncate">{words}</span>
            </li>
          ),
      )}
    </ul>
  )
}
