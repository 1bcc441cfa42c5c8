import { Download, Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { useEffect, useState } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isIosDevice } from '@/lib/platform/device'
import { saveVideoAddress } from '@/recordings/files/downloads'
import { MediaCore } from '@/recordings/player/MediaCore'
import { PlayerButton, PlayOverlay, SeekBar } from '@/recordings/player/PlayerControls'
import { type OpenedClip, reportWatching } from './sharedClip'

const FIRST_VOLUME = 80

function Buttons({ core, clip }: { core: MediaCore; clip: OpenedClip }) {
  const t = useTranslation()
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
      {clip.allowsDownload && (
        <Button
          variant="ghost"
          className="ml-auto px-3"
          onClick={() => void saveVideoAddress(clip.fileUrl, `${clip.title || 'shared-clip'}.mp4`)}
        >
          <Download aria-hidden />
          {t('Download')}
        </Button>
      )}
    </div>
  )
}

function createCore() {
  const core = new MediaCore()
  core.setVolume(FIRST_VOLUME)
  return core
}

/** A shared clip with its title and its controls. */
export function SharedClipPlayer({ token, clip }: { token: string; clip: OpenedClip }) {
  const t = useTranslation()
  const [core] = useState(createCore)
  const video = useLive(core.state, (state) => state.video)
  const hasFailed = useLive(core.state, (state) => state.hasFailed)
  useEffect(() => (video ? reportWatching(token, clip.viewToken, video) : undefined), [token, clip, video])
  return (
    <div className="flex w-full max-w-4xl flex-col gap-5">
      <header className="flex flex-col items-start gap-1.5">
        <BrandLogo size={36} className="mb-3" />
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
              src={clip.fileUrl}
              playsInline
              preload="metadata"
              onClick={core.togglePlay}
              onError={core.fail}
            />
            <PlayOverlay core={core} />
          </div>
          <div className="flex flex-col gap-1 p-2 pt-3">
            <SeekBar core={core} />
            <Buttons core={core} clip={clip} />
          </div>
        </div>
      </div>
    </div>
  )
}
