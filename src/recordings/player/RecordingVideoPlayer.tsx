/*
 * Plays one recording or clip in a dialog, from a loosely typed record whose fields go by several
 * names. An open player mounts PlayerDialog, which makes one MediaCore and shares it between
 * Picture, where the video element is attached, and PlayerControls, which steer it. The address
 * comes from the record at first; when it stops working, useSignedSource asks rereadAddress for
 * the current one. Downloading takes its own path and doesn't touch the core.
 */
import { Download, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { downloadWithToken, showDownloadOutcome } from '../files/downloads'
import { firstFilledText } from '../record/playbackState'
import { recordingIdOf } from '../record/recording'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'
import { MediaCore } from './MediaCore'
import { AlertMark, PlayerNotice } from './PlaybackUnavailableView'
import { PlayerButton, PlayerControls, PlayOverlay } from './PlayerControls'
import { stripSignedUrlQuery, useSignedSource } from './useSignedSource'

const RATES = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 2]

export interface RecordingVideoPlayerProps {
  isOpen: boolean
  onClose: () => void
  /** A recording or a clip. */
  recording: AnyRecord | null
  /** Clips and recordings are downloaded from different routes. */
  kind?: 'recording' | 'clip'
}

async function download(record: AnyRecord, kind: RecordingVideoPlayerProps['kind']) {
  const id = recordingIdOf(record)
  // Looks at s3VideoUrl first, while playback through addressOf looks at it last, so the two may
  // use different files of one record.
  const directUrl = firstFilledText(record, 's3VideoUrl', 'file_url', 'fileUrl')
  // Takes the ending from the address, in lower case: "a.WEBM?v=1" gives "webm". It must stand
  // before a "?", a "#" or the end, so "a.mp4.txt" doesn't count and falls back to "mp4".
  const ending = /\.(mp4|webm|mkv)(\?|#|$)/i.exec(directUrl)?.[1]?.toLowerCase() ?? 'mp4'
  const path = kind === 'clip' ? `/recording/repurposed-clip/${encodeURIComponent(id)}` : recordingPath(id)
  const fileName = `${firstFilledText(record, 'title', 'name') || 'recording'}.${ending}`
  // Without an id the path would name no record, so it is null and only the direct address is left
  // to download from.
  showDownloadOutcome(await downloadWithToken({ path: id ? path : null, directUrl, fileName }))
}

const addressOf = (record: AnyRecord): string =>
  firstFilledText(record, 'file_url', 'fileUrl', 's3VideoUrl').trim()

/** The file's address as it is now. One address works for some hours. */
async function rereadAddress(record: AnyRecord, kind: RecordingVideoPlayerProps['kind']): Promise<string> {
  const id = recordingIdOf(record)
  // An empty answer means that there is no fresh address, and useSignedSource then lets the
  // playback fail.
  if (!id) return ''
  // The clip request answers with the record itself, the other one with an object that holds it
  // under "recording". A rejected request isn't caught here: useSignedSource turns it into an
  // empty address.
  const newest =
    kind === 'clip'
      ? await apiClient.entities.RepurposedClip.get(id)
      : (await recordingDetailRequest(recordingPath(id))).recording
  return addressOf(recordOf(newest))
}

interface PictureProps {
  core: MediaCore
  src: string
  /**
   * Empty when the record has no picture; the attribute is then left out.
   */
  poster: string
  onSourceExpired: () => Promise<string>
}

function Picture({ core, src, poster, onSourceExpired }: PictureProps) {
  const t = useTranslation()
  // No onPlaybackError is passed, so the failure reaches the screen only through hasFailed in the
  // core's state.
  const { videoProps } = useSignedSource(core, src, { onSourceExpired })
  const hasFailed = useLive(core.state, (state) => state.hasFailed)
  // On failure the picture is hidden, not removed, so the video element stays mounted. The props
  // from useSignedSource are spread last, so their address and handlers win over any set before
  // them.
  return (
    <>
      {hasFailed && (
        <PlayerNotice
          mark={<AlertMark />}
          title={t("Can't play this video")}
          message={t('The clip failed to load. It may still be processing, or the link may have expired.')}
        />
      )}
      <div hidden={hasFailed} className="relative aspect-video min-h-0 w-full grow bg-black">
        {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- a clip has no transcript */}
        <video
          ref={core.attach}
          className="absolute inset-0 size-full"
          poster={poster || undefined}
          autoPlay
          playsInline
          preload="auto"
          onClick={core.togglePlay}
          {...videoProps}
        />
        <PlayOverlay core={core} />
      </div>
    </>
  )
}

function PlayerDialog({
  recording,
  kind,
  onClose,
}: Omit<RecordingVideoPlayerProps, 'isOpen'> & { recording: AnyRecord }) {
  const t = useTranslation()
  // The initializer keeps one core for as long as the dialog is mounted. Closing unmounts it, so
  // the next opening starts with a new core.
  const [core] = useState(() => new MediaCore())
  const frame = useRef<HTMLDivElement>(null)
  const src = addressOf(recording)
  const room = firstFilledText(recording, 'room_name', 'roomName')
  useEffect(() => {
    // Takes the page behind the dialog out of reach of focus and clicks until the dialog unmounts.
    // This relies on the dialog being rendered outside that element, since inert covers everything
    // within it.
    const page = document.getElementById('root')
    page?.setAttribute('inert', '')
    return () => page?.removeAttribute('inert')
  }, [])
  // Picture's key is the address without its signed query. A new signature for the same file keeps
  // the video playing, while another file gets a new Picture with fresh source state.
  return (
    <DialogContent
      ref={frame}
      closeButton={false}
      className="dark flex max-w-5xl flex-col gap-0 p-0"
      aria-labelledby="video-player-title"
      aria-describedby="video-player-description"
    >
      <header className="flex items-start justify-between gap-3 py-3 pr-2 pl-4">
        <div className="min-w-0">
          <DialogTitle id="video-player-title" className="truncate text-base">
            {firstFilledText(recording, 'title', 'name') || t('Video player')}
          </DialogTitle>
          <DialogDescription id="video-player-description">
            {room ? t('From: {room}', { room }) : t('Recording playback controls')}
          </DialogDescription>
        </div>
        <PlayerButton label={t('Close video player')} onClick={onClose}>
          <X aria-hidden />
        </PlayerButton>
      </header>
      <div className="@container flex min-h-0 grow flex-col">
        {src ? (
          <Picture
            key={stripSignedUrlQuery(src)}
            core={core}
            src={src}
            poster={firstFilledText(recording, 'thumbnail_url', 'thumbnailUrl', 'poster_url')}
            onSourceExpired={() => rereadAddress(recording, kind)}
          />
        ) : (
          <PlayerNotice
            mark={<AlertMark isMild />}
            title={t('Video unavailable')}
            message={t('This recording has no playable source yet. It may still be processing.')}
          />
        )}
        <PlayerControls core={core} rates={RATES} frame={frame}>
          <Button variant="ghost" className="px-2.5 text-xs" onClick={() => void download(recording, kind)}>
            <Download aria-hidden />
            <span className="@max-lg:sr-only">{t('Download')}</span>
          </Button>
        </PlayerControls>
      </div>
    </DialogContent>
  )
}

/** Plays one recording or clip in a dialog over the page. */
export function RecordingVideoPlayer({ isOpen, recording, ...props }: RecordingVideoPlayerProps) {
  if (!isOpen || !recording) return null
  // The dialog is mounted already open, so a change can only ask to close it. It disappears when
  // the owner answers onClose by changing isOpen or the recording.
  return (
    <Dialog open onOpenChange={props.onClose}>
      <PlayerDialog recording={recording} {...props} />
    </Dialog>
  )
}
