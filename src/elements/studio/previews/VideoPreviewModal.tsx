// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { text, useTranslation } from '@/lib/language/translate'
import { buildVideoEmbedUrl, EMBEDDED_PLAYER_FEATURES } from '@/lib/links/embeddedVideo'
import { readVideo, type VideoPayload } from '../../records/media/video'
import { PlayButton, PreviewDialog, SeekBar, VolumeBar, type PreviewProps } from './previewParts'
import { usePreviewPlayer } from './usePreviewPlayer'

/**
 * Both the embedded frame and the video tag take these classes, so a preview keeps the same black
 * 16:9 box whichever of them shows it. The height cap leaves room in the dialog for the controls
 * below.
 */
const PICTURE = 'aspect-video max-h-[60dvh] w-full rounded-xl bg-black'

/** What a player's error code means to the host. */
function describeVideoLoadError({ code }: MediaError): string {
  // Code 2 is a network failure. Pressing play does retry, because the hook's play() reloads the
  // element first while it holds an error.
  if (code === 2)
    return text(
      'The video could not be loaded. The network request failed or was aborted. Check your connection and press play to retry.',
    )
  // Code 3 is a failed decode and code 4 an unsupported source. Browsers also report 4 for an
  // address that they cannot fetch, hence the words about an unreachable file.
  if (code === 3 || code === 4)
    return text(
      'This video cannot be played in this browser. The file may be unreachable or use an unsupported codec (e.g. HEVC/H.265). Re-export it as H.264 MP4 and re-upload.',
    )
  return text('The video could not be loaded. Press play to retry.')
}

/**
 * Plays a video from its own address. The hook owns the state of playback, this component owns the
 * sound, and the controls below only show and change those two.
 */
function FilePlayer({ video: { file_url, playback } }: { video: VideoPayload }) {
  const t = useTranslation()
  // The element's settings are just the starting point: later changes stay in this state and are
  // not written to the record. Only the audio mode "muted" starts silent; "background" starts at
  // the stored volume.
  const [sound, setSound] = useState({ volume: playback.volume, isMuted: playback.audio_mode === 'muted' })
  const { media, ...player } = usePreviewPlayer<HTMLVideoElement>(file_url, sound)
  // The video and the error panel share one grid cell, so the panel covers the picture without
  // unmounting it. The hook needs the mounted element to reload it on a retry.
  return (
    <>
      <div className="grid grid-cols-1 *:col-start-1 *:row-start-1">
        <video {...media} playsInline className={PICTURE} />
        {player.error && (
          <div className="dark z-1 grid items-center rounded-xl bg-black text-white">
            <NoticePanel
              severity="error"
              title={t('Video failed to load')}
              message={t(describeVideoLoadError(player.error))}
            />
          </div>
        )}
      </div>
      <SeekBar player={player} />
      <div className="flex flex-wrap items-center gap-2">
        <PlayButton player={player} />
        {playback.loop && <Badge variant="outline">{`🔁 ${t('Loop')}`}</Badge>}
        {playback.audio_mode === 'muted' && <Badge variant="outline">{`🔇 ${t('Muted')}`}</Badge>}
        {playback.audio_mode === 'background' && <Badge variant="outline">{`🔉 ${t('Background')}`}</Badge>}
        <VolumeBar sound={sound} onChange={setSound} />
      </div>
    </>
  )
}

/** Lets the host watch a video element before anybody else does. */
export default function VideoPreviewModal(props: PreviewProps) {
  const t = useTranslation()
  const video = readVideo(props.element.data)
  const { loop, audio_mode, start_at: startAt } = video.playback
  // When this yields no address, the link is treated as a file and goes to FilePlayer.
  const embedSrc = buildVideoEmbedUrl(video.file_url, {
    controls: true,
    loop,
    muted: audio_mode === 'muted',
    startAt,
  })
  return (
    <PreviewDialog
      {...props}
      note={t('Preview (local only - not visible to participants)')}
      className="max-w-4xl"
    >
      {embedSrc ? (
        <iframe
          src={embedSrc}
          title={props.element.name || t('Video preview')}
          allow={EMBEDDED_PLAYER_FEATURES}
          allowFullScreen
          className={PICTURE}
        />
      ) : (
        <FilePlayer video={video} />
      )}
    </PreviewDialog>
  )
}
