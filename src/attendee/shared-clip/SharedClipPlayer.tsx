/*
 * Plays an opened clip, offers its download and reports how much was watched. A `MediaCore` made
 * once per mount holds the playback state; the video element attaches to it, and the buttons, the
 * seek bar and the failure notice follow it. The file's address can expire, so playback and
 * download share one way to renew it, which opens the link again with the values its gates were
 * first given. Reporting starts when the core's state has a video element and ends with a last
 * report on unmount.
 */
import { Download, Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { HOUR_MS } from '@protocol/durations'
import { useAction } from '@/components/actions/useAction'
import { HostLogo } from '@/components/branding/HostLogo'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isIosDevice } from '@/lib/platform/device'
import { saveVideoAddress } from '@/recordings/files/downloads'
import { MediaCore } from '@/recordings/player/MediaCore'
import { PlayerButton, PlayOverlay, SeekBar } from '@/recordings/player/PlayerControls'
import { useSignedSource } from '@/recordings/player/useSignedSource'
import { type OpenedClip, openSharedClip, reportWatching } from './sharedClip'

/**
 * On the same scale as the slider's value, since both go to `setVolume`.
 */
const FIRST_VOLUME = 80
/** The address of a clip's file works for some hours. Browsers don't tell a page that a download has failed. */
const ADDRESS_AGE_MS = HOUR_MS

interface ButtonsProps {
  core: MediaCore
  /** Missing where the link allows no download. */
  download?: { isBusy: boolean; run: () => unknown }
}

function Buttons({ core, download }: ButtonsProps) {
  const t = useTranslation()
  // Muted sound counts as 0, so the slider drops to 0 while the core keeps its volume. A volume
  // dragged down to 0 likewise turns the button into Unmute. The slider is left out on iOS, where
  // a page can't set a video's volume.
  const { isPlaying, loudness } = useLive(core.state, (state) => ({
    isPlaying: state.isPlaying,
    loudness: state.isMuted ? 0 : state.volume,
  }))
  const Sign = isPlaying ? Pause : Play
  return (
    <div className="flex items-center gap-1">
      <PlayerButton label={isPlaying ? t('Pause') : t('Play')} onClick={core.togglePlay}>
        <Sign aria-hidden className="fill-current" />
      </PlayerButton>
      <PlayerButton label={loudness === 0 ? t('Unmute{#sound}') : t('Mute')} onClick={core.toggleMute}>
        {loudness === 0 ? <VolumeX aria-hidden /> : <Volume2 aria-hidden />}
      </PlayerButton>
      {!isIosDevice() && (
        <Slider
          aria-label={t('Volume')}
          className="w-24"
          value={[loudness]}
          onValueChange={([volume = 0]) => core.setVolume(volume)}
        />
      )}
      {download && (
        <Button
          variant="ghost"
          className="ml-auto px-3"
          disabled={download.isBusy}
          onClick={() => void download.run()}
        >
          <Download aria-hidden />
          {t('Download')}
        </Button>
      )}
    </div>
  )
}

/**
 * Passed to `useState` as a function, so it runs for the first render and not on later ones, which
 * would leave the video attached to a discarded core.
 */
function createCore() {
  const core = new MediaCore()
  core.setVolume(FIRST_VOLUME)
  return core
}

/** The clip's file: as the video plays it, and to save. */
function useClipFile(core: MediaCore, token: string, clip: OpenedClip) {
  // A ref and not state: a renewed clip must not render the player again or restart the reporting,
  // which depends on the `clip` prop.
  const newest = useRef(clip)
  async function renew() {
    // The first clip's view token goes along, so this gets a new address and does not count as
    // another view. The ref changes after the answer has arrived; if the request fails, the former
    // clip stays.
    newest.current = await openSharedClip(token, clip.entered, clip.viewToken)
    return newest.current.fileUrl
  }
  // Playback renews when the source is found to have expired, whatever its age. The result lands
  // in `newest`, so a later download uses it too.
  const { videoProps } = useSignedSource(core, clip.fileUrl, { onSourceExpired: renew })
  const download = useAction(async () => {
    // A download can't wait for an error, so it goes by age: an address opened 50 minutes ago is
    // used as it is, one opened 61 minutes ago is renewed first. Each renewal sets `openedAtMs`
    // anew.
    const { fileUrl, openedAtMs } = newest.current
    const isOld = Date.now() - openedAtMs > ADDRESS_AGE_MS
    await saveVideoAddress(isOld ? await renew() : fileUrl, `${clip.title || 'shared-clip'}.mp4`)
  })
  return { videoProps, download }
}

/** A shared clip with its title and its controls. */
export function SharedClipPlayer({ token, clip }: { token: string; clip: OpenedClip }) {
  const t = useTranslation()
  const [core] = useState(createCore)
  const video = useLive(core.state, (state) => state.video)
  // On failure the player below is hidden, not removed, so the video element stays attached to the
  // core.
  const hasFailed = useLive(core.state, (state) => state.hasFailed)
  const { videoProps, download } = useClipFile(core, token, clip)
  // The returned function is the effect's cleanup: it removes the listeners and sends totals that
  // have not been reported. The effect runs again if the token, the clip or the element changes,
  // and the totals then start from zero.
  useEffect(() => (video ? reportWatching(token, clip.viewToken, video) : undefined), [token, clip, video])
  return (
    <div className="flex w-full max-w-4xl flex-col gap-5">
      <header className="flex flex-col items-start gap-1.5">
        <HostLogo ownerBrand={clip.ownerBrand} size={36} className="mb-3" />
        <h1 className="text-2xl font-semibold tracking-tight wrap-anywhere sm:text-3xl">{clip.title}</h1>
        <p className="line-clamp-3 text-muted-foreground wrap-anywhere empty:hidden">{clip.description}</p>
      </header>
      <div className="dark overflow-hidden rounded-2xl border bg-card text-foreground shadow-float">
        {hasFailed && (
          <NoticePanel
            className="py-20"
            title={t("Can't play this video")}
            message={t('The clip failed to load. It may still be processing, or the link may have expired.')}
          />
        )}
        <div hidden={hasFailed}>
          <div className="relative aspect-video w-full bg-black sideways:max-h-[calc(100dvh-7.5rem)]">
            {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- a clip has no transcript */}
            <video
              ref={core.attach}
              className="absolute inset-0 size-full"
              playsInline
              preload="metadata"
              onClick={core.togglePlay}
              {...videoProps}
            />
            <PlayOverlay core={core} />
          </div>
          <div className="flex flex-col gap-1 p-2 pt-3">
            <SeekBar core={core} />
            <Buttons core={core} download={clip.allowsDownload ? download : undefined} />
          </div>
        </div>
      </div>
    </div>
  )
}
