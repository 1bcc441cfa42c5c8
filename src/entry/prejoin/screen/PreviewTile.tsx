/*
 * Shows the camera picture, or a placeholder that says why there is none, with the name, the
 * microphone level and the two device switches laid over it. Two sources feed it: `preview` holds
 * the state of the devices and takes the presses, while `picture` holds the track to display. A
 * press on a switch goes to `preview.setWanted`, and the new look comes back through the live
 * state, so no switch keeps a state of its own.
 */
import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { useEffect, useState, type ComponentProps, type ReactNode } from 'react'
import { Spinner } from '@/components/ui/Spinner'
import { initialsOf } from '@/lib/initials'
import { useTranslation } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { AudioLevelMeter } from '@/realtime/local-media/devices/controls/AudioLevelMeter'
import { followCaptureLevel } from '@/realtime/local-media/devices/controls/audioLevels'
import { CameraPicture } from '@/realtime/local-media/devices/controls/CameraPicture'
import type { BackgroundPreview } from '@/realtime/local-media/effects/useBackgroundPreview'
import type { PrejoinPreview } from '../preview/PrejoinPreview'
import { isDeviceOn, resolveDeviceState, type PrejoinDeviceState } from '../preview/previewState'

/** A round button on the picture; its label is its name and its tooltip. */
export function TileButton({
  label,
  isOff,
  className,
  ...props
}: ComponentProps<'button'> & { label: string; isOff?: boolean }) {
  // `props` is spread last, so a caller can replace `type`, `title` or `aria-label`. `className`
  // is taken out beforehand and merged, which keeps the round shape and the on or off colors.
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      className={cn(
        'focus-ring grid size-12 place-items-center rounded-full border text-white transition-colors disabled:opacity-50 [&_svg]:size-5',
        isOff
          ? 'border-transparent bg-destructive hover:bg-destructive-hover'
          : 'border-white/25 bg-black/45 hover:bg-black/70',
        className,
      )}
      {...props}
    />
  )
}

function MicrophoneLevel({ track }: { track: MediaStreamTrack }) {
  const t = useTranslation()
  // Created once by the lazy initializer and kept for the life of the component. Measurements go
  // into this live value and not into React state, so a new level doesn't render this component
  // again; the meter gets the object itself.
  const [level] = useState(() => createLive(0))
  // One controller belongs to one track. When the track changes or the component goes away, the
  // cleanup aborts the old listening, so two tracks never write into the same level.
  useEffect(() => {
    const listening = new AbortController()
    followCaptureLevel(track, level.set, listening.signal)
    return () => listening.abort()
  }, [track, level])
  return (
    <AudioLevelMeter
      level={level}
      label={t('Microphone level')}
      bars={8}
      className="h-4 w-10 shrink-0 gap-0.5"
    />
  )
}

function Placeholder({ state, name }: { state: PrejoinDeviceState; name: string }) {
  const t = useTranslation()
  // One line for each device state. `granted` has a line although the camera is running, because
  // the placeholder also stands in while the camera is allowed but the picture has no track yet.
  const lines = {
    granted: t('Applying your background…'),
    pending: t('Starting your camera…'),
    off: t('Your camera is off'),
    denied: t('Your camera is blocked'),
    unavailable: t('Your camera is not available'),
  }
  // Waiting shows a spinner. The other states show the initials, or a crossed-out camera if the
  // name is blank.
  const isWaiting = state === 'granted' || state === 'pending'
  return (
    <div className="absolute inset-0 flex flex-col items-center justify-center gap-3 px-6 pb-10 text-center">
      {isWaiting ? (
        <Spinner className="size-7 text-white/70" />
      ) : (
        <span
          aria-hidden
          className="prejoin-gradient grid size-18 place-items-center rounded-full text-2xl font-semibold sm:size-24 sm:text-3xl"
        >
          {name.trim() ? initialsOf(name) : <VideoOff className="size-8" />}
        </span>
      )}
      <p role="status" className="text-sm text-white/75">
        {lines[state]}
      </p>
      {state === 'pending' && (
        <p className="text-xs text-white/55">{t('If your browser asks, choose Allow.')}</p>
      )}
    </div>
  )
}

interface PreviewTileProps {
  preview: PrejoinPreview
  picture: BackgroundPreview
  name: string
  /**
   * Disables the two switches. Buttons passed as `children` aren't affected and must bring their
   * own `disabled`.
   */
  isLocked: boolean
  /** Further buttons. */
  children: ReactNode
}

/** The person as the others will see them, with the two switches. */
export function PreviewTile({ preview, picture, name, isLocked, children }: PreviewTileProps) {
  const t = useTranslation()
  const { camera, microphone } = useLive(preview.state)
  // Each press asks for the opposite of what these two say, so icon, label and request can't
  // disagree.
  const [isCameraOn, isMicOn] = [isDeviceOn(camera), isDeviceOn(microphone)]
  // Without this, a background that fails would leave the spinner turning. Say the camera is
  // granted and there is no picture track: with an empty warning the tile says "Applying your
  // background…", with any other warning the state becomes `unavailable` and the tile says "Your
  // camera is not available". A warning that comes along with a track changes nothing here.
  const hasFailedEffect = !picture.track && picture.warning !== ''
  return (
    <div className="dark relative aspect-8/7 w-full overflow-hidden rounded-2xl bg-stage-tile text-white shadow-float ring-1 ring-white/10 sm:aspect-video">
      {picture.track ? (
        <CameraPicture track={picture.track} label={t('Your camera preview')} />
      ) : (
        <Placeholder state={hasFailedEffect ? 'unavailable' : resolveDeviceState(camera)} name={name} />
      )}
      <div className="absolute top-3 left-3 flex h-8 max-w-[70%] items-center gap-2 rounded-full bg-black/55 px-3 text-sm font-medium">
        {microphone.track ? (
          <MicrophoneLevel track={microphone.track} />
        ) : (
          <MicOff aria-hidden className="size-4 shrink-0 text-white/70" />
        )}
        <span className="truncate">{name.trim() || t('You')}</span>
      </div>
      <div className="absolute inset-x-0 bottom-0 flex justify-center gap-3 bg-linear-to-t from-black/45 p-4 pt-10">
        <TileButton
          label={isMicOn ? t('Turn off microphone') : t('Turn on microphone')}
          isOff={!isMicOn}
          disabled={isLocked}
          onClick={() => preview.setWanted('microphone', !isMicOn)}
        >
          {isMicOn ? <Mic /> : <MicOff />}
        </TileButton>
        <TileButton
          label={isCameraOn ? t('Turn off camera') : t('Turn on camera')}
          isOff={!isCameraOn}
          disabled={isLocked}
          onClick={() => preview.setWanted('camera', !isCameraOn)}
        >
          {isCameraOn ? <Video /> : <VideoOff />}
        </TileButton>
        {children}
      </div>
    </div>
  )
}
