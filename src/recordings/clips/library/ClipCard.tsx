/*
 * Shows one clip of the library as a card with its cover, details, tags and actions. What can be
 * done follows from two questions: whether there is a video to play, and whether the clip is
 * view-only. Playing, editing, sharing and repurposing are only announced by name to the parent,
 * which receives them through one callback, while retry, delete and download are started from the
 * card itself. Retry and delete refresh the clips when done.
 */
import { Download, Pencil, Play, RefreshCw, Share2, Sparkles, Trash2 } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { useTranslation } from '@/lib/language/translate'
import { isViewOnly } from '../../record/recording'
import { formatRecordingDate } from '../../record/recordingFormats'
import { TagChips } from '../clipMarks'
import { isBeingCut, type RepurposedClip, useRefreshClips } from '../clipRecord'
import { clipTitleOf, deleteClip, describeCutFailure, downloadClipFile, retryClip } from './clipActions'
import { ClipCover } from './ClipCover'

/**
 * The card reports one of these names and keeps no record of which dialog is open.
 */
export type ClipDialogName = 'play' | 'edit' | 'repurpose' | 'share'

interface ClipCardProps {
  clip: RepurposedClip
  onOpen: (dialog: ClipDialogName) => void
}

/** Also when a new cut has failed: the earlier video is still there. */
const isPlayable = (clip: RepurposedClip) => !isBeingCut(clip) && clip.file_url !== ''

/**
 * The label is required because the button shows only an icon: it names the button for screen
 * readers and doubles as the tooltip. The other props are spread last, so a className passed in
 * replaces the one here instead of adding to it.
 */
const IconButton = ({ label, ...button }: ButtonProps & { label: string }) => (
  <Button
    variant="ghost"
    size="icon"
    className="size-8 text-muted-foreground"
    aria-label={label}
    title={label}
    {...button}
  />
)

/**
 * Shown only for the status 'failed'. It can stand beside a working Play button, because a failed
 * new cut leaves the earlier video in place. A view-only clip shows the message without the retry.
 */
function CutFailure({ clip }: { clip: RepurposedClip }) {
  const t = useTranslation()
  // The busy state disables the button and spins its icon, so a second click can't start another
  // retry while one runs. The refresh lets the card pick up the new status.
  const retry = useAction(retryClip, { onDone: useRefreshClips() })
  return (
    <div className="flex flex-col items-start gap-2 rounded-lg border border-destructive/30 bg-destructive/10 p-2.5">
      <p className="text-xs text-destructive wrap-anywhere empty:hidden">{t(describeCutFailure(clip))}</p>
      {!isViewOnly(clip) && (
        <Button variant="outline" size="sm" disabled={retry.isBusy} onClick={() => void retry.run(clip)}>
          <RefreshCw aria-hidden className={retry.isBusy ? 'animate-spin' : undefined} />
          {t('Retry processing')}
        </Button>
      )}
    </div>
  )
}

/**
 * A view-only clip with a video offers Play and Download. An own clip still being cut offers Edit
 * and Delete, and gains Play, Share and Download once it is playable. Repurpose additionally needs
 * the name of the source recording, which is empty for a clip labelled as coming from a deleted
 * one.
 */
function ClipActions({ clip, onOpen }: ClipCardProps) {
  const t = useTranslation()
  // The refresh after deletion is what updates the list; the card doesn't hide itself.
  const remove = useAction(deleteClip, { onDone: useRefreshClips() })
  const [isReady, isOwn] = [isPlayable(clip), !isViewOnly(clip)]
  return (
    <div className="mt-auto flex flex-col gap-1.5 p-3 pt-0">
      {isReady && (
        <div className="flex gap-2 *:flex-1">
          <Button variant="outline" size="sm" onClick={() => onOpen('play')}>
            <Play aria-hidden />
            {t('Play')}
          </Button>
          {isOwn && (
            <Button variant="outline" size="sm" onClick={() => onOpen('share')}>
              <Share2 aria-hidden />
              {t('Share')}
            </Button>
          )}
        </div>
      )}
      <div className="flex flex-wrap items-center">
        {isOwn && (
          <Button
            variant="ghost"
            size="sm"
            className="px-2"
            aria-label={t('Edit clip {value}', { value: clipTitleOf(clip) })}
            onClick={() => onOpen('edit')}
          >
            <Pencil aria-hidden />
            {t('Edit')}
          </Button>
        )}
        {isOwn && isReady && clip.recording_name && (
          <Button variant="ghost" size="sm" className="px-2" onClick={() => onOpen('repurpose')}>
            <Sparkles aria-hidden />
            {t('Repurpose')}
          </Button>
        )}
        <span className="flex-1" />
        {isReady && (
          <IconButton label={t('Download')} onClick={() => void downloadClipFile(clip)}>
            <Download aria-hidden />
          </IconButton>
        )}
        {isOwn && (
          <IconButton label={t('Delete clip')} onClick={() => void remove.run(clip)}>
            <Trash2 aria-hidden />
          </IconButton>
        )}
      </div>
    </div>
  )
}

/** One clip in the library. */
export function ClipCard({ clip, onOpen }: ClipCardProps) {
  // The cover gets a play handler only when the clip is playable, by the same test that shows the
  // Play button, so the two agree. The title doubles as a way to the edit dialog and is disabled
  // for view-only clips, matching the missing Edit button below.
  const t = useTranslation()
  // May come out empty, in which case the bullet before it is left out too.
  const date = formatRecordingDate(clip.created_date, { includeWeekday: false })
  return (
    <Card className="flex h-full flex-col overflow-hidden">
      <ClipCover clip={clip} onPlay={isPlayable(clip) ? () => onOpen('play') : undefined} />
      <div className="flex flex-col gap-1.5 p-3">
        <h3 className="font-semibold">
          <button
            type="button"
            disabled={isViewOnly(clip)}
            className="focus-ring line-clamp-2 rounded-sm text-left wrap-anywhere enabled:hover:underline"
            onClick={() => onOpen('edit')}
          >
            {clipTitleOf(clip)}
          </button>
        </h3>
        <p className="line-clamp-2 text-sm text-muted-foreground wrap-anywhere empty:hidden">
          {clip.description}
        </p>
        <p className="mb-0.5 flex gap-1 text-xs text-muted-foreground">
          <span className="truncate">{clip.recording_name || t('Deleted recording')}</span>
          <span className="shrink-0">{date && `• ${date}`}</span>
        </p>
        <TagChips tags={clip.tags} most={3} />
        {clip.status === 'failed' && <CutFailure clip={clip} />}
      </div>
      <ClipActions clip={clip} onOpen={onOpen} />
    </Card>
  )
}
