/*
 * Draws one recording as a row: a cover tile, the title with its chips and badges, a line of
 * facts, a transcript warning when there is one, and the actions. Two conditions steer most of it.
 * A view-only recording loses the menu and the transcript warning, and an account view turns the
 * links into plain words. The actions are built once and placed either in a simple row or inside
 * the view-only link panel, depending on whether the caller passed `viewOnlyLinks`.
 */
import { Play, TriangleAlert, VideoOff } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { Link } from 'react-router'
import { Badge } from '@/components/ui/Badge'
import { Card } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { formatPlaybackTime } from '@/lib/time/formats'
import { isViewOnly, type Recording } from '../record/recording'
import { recordingPagePath } from '../record/recordingRequests'
import { getTranscriptFailure, type TranscriptFailure } from '../record/transcriptState'
import { AccessBadges, RecordingFacts, StatusChips } from '../recordingMarks'
import { hasViewOnlyLink } from '../sharing/view-only/viewOnlyLink'
import { ViewOnlyLinkPanel, type ViewOnlyLinkPanelProps } from '../sharing/view-only/ViewOnlyLinkPanel'
import { CardActions, CardMenu, type CardProps } from './CardActions'

/**
 * Shared by both forms of the tile. In a narrow container the tile disappears altogether, and the
 * title then takes the full width.
 */
const COVER_CLASSES =
  'dark relative grid aspect-video w-40 shrink-0 place-items-center self-start rounded-lg border bg-stage-tile text-white @max-2xl:hidden'

/** A tile in the color of the recording's folder. */
function Cover({
  recording: { status, duration_seconds: seconds },
  color = 'hsl(var(--primary))',
}: {
  recording: Recording
  color?: string
}) {
  // Any status besides ready gets a tile without tint or length: the crossed-out camera for a
  // failed recording, a spinner for all others.
  if (status !== 'ready') {
    return (
      <span aria-hidden className={COVER_CLASSES}>
        {status === 'failed' ? <VideoOff className="size-5 text-muted-foreground" /> : <Spinner />}
      </span>
    )
  }
  // The color travels in the custom property `--tint`, which both gradient classes read. The
  // length is rounded before formatting, so 83.6 seconds is shown as 84, and a length of 0 gets no
  // label.
  return (
    <span
      aria-hidden
      className={`${COVER_CLASSES} bg-linear-to-br from-(--tint)/55 to-(--tint)/5`}
      style={{ '--tint': color } as CSSProperties}
    >
      <span className="grid size-10 place-items-center rounded-full bg-white/15 ring ring-white/20 transition-transform group-hover:scale-110">
        <Play className="ml-0.5 size-4 fill-current" />
      </span>
      {seconds > 0 && (
        <span className="absolute right-1.5 bottom-1.5 rounded-sm bg-black/55 px-1 text-xs tabular-nums">
          {formatPlaybackTime(Math.round(seconds))}
        </span>
      )}
    </span>
  )
}

/**
 * A saved transcript means that only an update is at stake, so the wording is milder. Any state
 * other than retrying counts as having stopped.
 */
function attentionOf({ state, hasSavedTranscript }: TranscriptFailure): string {
  if (state === 'retrying')
    return hasSavedTranscript ? text('Transcript update is retrying') : text('Transcription is retrying')
  return hasSavedTranscript ? text("The transcript update didn't finish") : text('Transcript needs attention')
}

/**
 * The three omitted props are filled in by the card itself, so a caller cannot override them
 * through the spread.
 */
export interface RecordingCardProps extends CardProps {
  /** For staff who may hand out view-only links. */
  viewOnlyLinks?: Omit<ViewOnlyLinkPanelProps, 'recording' | 'isViewOnly' | 'children'>
}

/** One recording in the library. Its title opens it, and so does a click on the card. */
export function RecordingCard({ viewOnlyLinks, ...props }: RecordingCardProps) {
  const t = useTranslation()
  const { recording, folders, isAccountView } = props
  const isOwn = !isViewOnly(recording)
  const failure = isOwn && getTranscriptFailure(recording)
  // In an account view the words come back bare, so neither the title nor the warning leads to the
  // recording page.
  const linkTo = (words: ReactNode, className: string) =>
    isAccountView ? (
      words
    ) : (
      <Link to={recordingPagePath(recording.id)} className={`focus-ring rounded-sm ${className}`}>
        {words}
      </Link>
    )
  const actions = <CardActions {...props} />
  // The title link's `after` layer stretches over the whole card, because the card is its nearest
  // positioned ancestor; that makes a click anywhere on it open the recording. Whatever must stay
  // reachable has to be positioned as well, to lie above that layer: hence `relative` on the
  // warning link and on the title row's children that carry a `title` attribute.
  return (
    <Card className="group relative flex gap-4 p-4 transition-colors hover:border-input">
      <Cover recording={recording} color={folders.find(({ id }) => id === recording.folder_id)?.color} />
      <div className="flex min-w-0 flex-1 flex-col justify-between gap-2">
        <div className="flex items-start gap-3">
          <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1.5 *:[[title]]:relative">
            <h3 className="mr-1 line-clamp-2 text-base font-semibold wrap-anywhere @max-2xl:w-full">
              {linkTo(recording.title, '-outline-offset-2 after:absolute after:inset-0')}
            </h3>
            <StatusChips recording={recording} />
            <AccessBadges recording={recording} />
            {isAccountView && hasViewOnlyLink(recording) && (
              <Badge variant="secondary">{t('View-only')}</Badge>
            )}
          </div>
          {isOwn && <CardMenu {...props} />}
        </div>
        <RecordingFacts recording={recording} />
        {failure && (
          <p className="flex items-center gap-1.5 text-xs text-warning">
            <TriangleAlert aria-hidden className="size-3.5" />
            {linkTo(t(attentionOf(failure)), 'relative underline underline-offset-2')}
          </p>
        )}
        {viewOnlyLinks ? (
          <ViewOnlyLinkPanel recording={recording} isViewOnly={!isOwn} {...viewOnlyLinks}>
            {actions}
          </ViewOnlyLinkPanel>
        ) : (
          <div className="mt-1 flex flex-wrap items-center gap-0.5">{actions}</div>
        )}
      </div>
    </Card>
  )
}
