/*
 * Lists the tracks captured for a part, each with its facts, a status badge and the buttons that
 * fit it. Raw track records come in as props, and the helpers read their fields defensively,
 * leaving out what is missing or zero. The selected id belongs to the parent: a click on a play
 * button reports an id or null, and the parent's player follows. Downloads run here, through one
 * action shared by the rows. The address and id helpers are exported, so that the player resolves
 * tracks in the same way as the list.
 */
import { Download, Play } from 'lucide-react'
import { type AnyRecord, idText, numberOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { saveVideoAddress, showDownloadOutcome } from '../files/downloads'
import { formatFileSize, formatRecordingDuration } from '../record/recordingFormats'

/**
 * Looked up with the raw status of a track. A status that is not listed gets the secondary look.
 */
const STATUS_LOOKS = new Map<string, BadgeProps['variant']>([
  [text('ready'), 'success'],
  [text('partial'), 'warning'],
  [text('failed'), 'destructive'],
  [text('recording'), 'secondary'],
  [text('uploading'), 'secondary'],
  [text('processing'), 'secondary'],
])

/** Makes a path of the API an absolute address. */
export const toApiOriginUrl = (path: string): string =>
  path.startsWith('/api/') ? new URL(path, new URL(API_BASE_URL, window.location.href)).href : path

/**
 * Selection, the player's lookup and the list keys all compare this text form, so an id must pass
 * through here before it is compared.
 */
export const trackIdOf = (track: AnyRecord): string => idText(track.trackId)

/**
 * Builds the small line under a track's name. A 1280 by 720 track at 29.97 fps with sound and 2500
 * kbps of video gives "Video + Audio · 1280×720 @ 30 fps · 2.50 Mbps video".
 */
function describeTrack(track: AnyRecord, t: Translate): string {
  const amount = (field: string) => numberOf(track[field])
  // The frame rate is rounded before it is tested, so 0.4 becomes 0 and is left out, while the
  // size in pixels still shows.
  const [width, height, fps] = [amount('width'), amount('height'), Math.round(amount('fps'))]
  const video = track.hasAudio ? t('Video + Audio') : t('Video')
  // Each fact that fails its test becomes false and is filtered out below, so no empty separators
  // remain. The first entry is always a text; for audio tracks it ignores hasAudio.
  const facts = [
    track.trackKind === 'audio' ? t('Audio only') : video,
    width > 0 && height > 0 && `${width}×${height}${fps > 0 ? ` @ ${fps} fps` : ''}`,
    amount('videoBitrateKbps') > 0 &&
      t('{value} Mbps video', { value: (amount('videoBitrateKbps') / 1000).toFixed(2) }),
    amount('audioBitrateKbps') > 0 &&
      t('{audioBitrateKbps} kbps audio', { audioBitrateKbps: amount('audioBitrateKbps') }),
    amount('duration') > 0 && formatRecordingDuration(track.duration),
    amount('size') > 0 && formatFileSize(amount('size')),
  ]
  return facts.filter(Boolean).join(' · ')
}

function TrackFacts({ track }: { track: AnyRecord }) {
  const t = useTranslation()
  // The segment index counts from zero: index 1 reads "Segment 2", and index 0 gets no badge. A
  // master track shows "Full track" instead of a segment number.
  const [status, segment] = [textOf(track.status), numberOf(track.segmentIndex)]
  return (
    <div className="min-w-0 flex-1 basis-64">
      <p className="flex flex-wrap items-center gap-1.5 text-sm font-medium">
        <span className="mr-1 wrap-anywhere">{textOf(track.participantName) || t('Speaker')}</span>
        {track.isMaster === true && <Badge variant="outline">{t('Full track')}</Badge>}
        {!track.isMaster && segment > 0 && (
          <Badge variant="outline">{t('Segment {value}', { value: segment + 1 })}</Badge>
        )}
        <Badge variant={STATUS_LOOKS.get(status) ?? 'secondary'} className="uppercase">
          {t(status)}
        </Badge>
      </p>
      <p className="mt-1 text-xs text-muted-foreground tabular-nums">{describeTrack(track, t)}</p>
    </div>
  )
}

/**
 * Resolves the track's address against the API before saving, since a stored url may be a bare API
 * path.
 */
async function downloadTrack(track: AnyRecord) {
  // A participant named Ana gives "Ana.mp4"; without a name the file is "track.mp4".
  const fileName = `${textOf(track.participantName) || 'track'}.mp4`
  showDownloadOutcome(await saveVideoAddress(toApiOriginUrl(textOf(track.url)), fileName))
}

export interface TrackListProps {
  tracks: readonly AnyRecord[]
  /**
   * Compared with the text from trackIdOf; null matches no row, so no button is pressed.
   */
  selectedId: string | null
  /** Null goes back to the part's own file. */
  onSelect: (trackId: string | null) => void
}

/** The captured tracks of a part. A playable one can be watched in the player, and saved. */
export function TrackList({ tracks, selectedId, onSelect }: TrackListProps) {
  const t = useTranslation()
  // One action serves all rows, so a running download disables every download button. The spinner
  // appears just on the row whose track object was passed to run.
  const download = useAction(downloadTrack)
  // This return must stay below the hooks, because React needs the same hooks on each render, and
  // the number of tracks can change between renders.
  if (tracks.length === 0) return null
  return (
    <Card>
      <CardTitle headingTag="h2" className="px-4 pt-4">
        {t('Tracks')}
      </CardTitle>
      <ul className="divide-y px-4">
        {tracks.map((track) => {
          const id = trackIdOf(track)
          // Both conditions are needed: a ready track without a url has nothing to load, and one
          // that is still uploading is not offered even if it has a url. Audio tracks that pass
          // get the download button but no play button.
          const isPlayable = ['ready', 'partial'].includes(textOf(track.status)) && textOf(track.url) !== ''
          // A click on the selected track sends null and so returns to the part's own file; a
          // click on another sends that track's id.
          return (
            <li key={id} className="flex flex-wrap items-center gap-2 py-3">
              <TrackFacts track={track} />
              {isPlayable && track.trackKind !== 'audio' && (
                <Button
                  variant="ghost"
                  size="sm"
                  className="aria-pressed:bg-accent"
                  aria-pressed={id === selectedId}
                  onClick={() => onSelect(id === selectedId ? null : id)}
                >
                  <Play aria-hidden className="size-3.5" />
                  {id === selectedId ? t('Playing') : t('Play track')}
                </Button>
              )}
              {isPlayable && (
                <Button
                  variant="ghost"
                  size="sm"
                  disabled={download.isBusy}
                  onClick={() => void download.run(track)}
                >
                  {download.busyWith?.[0] === track ? <Spinner /> : <Download aria-hidden />}
                  {t('Download')}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </Card>
  )
}
