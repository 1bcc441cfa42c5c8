/*
 * Lays out one participant as a picture area, a volume bar, a line of figures and the controls
 * passed as children. Volume and figures are written straight into the DOM by timers, so they keep
 * moving without a render. The picture is attached by an effect: the track plays inside an element
 * of the tile and is stopped when the track or the mirroring changes, or when the tile goes away.
 */
import { MicOff, VideoOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import type { LocalAudioTrack, LocalVideoTrack, RemoteAudioTrack, RemoteVideoTrack } from '../tracks'

interface LabTileProps {
  name: string
  picture: LocalVideoTrack | RemoteVideoTrack | null | undefined
  sound: LocalAudioTrack | RemoteAudioTrack | null | undefined
  /** Whether others can hear and see this person. */
  sends: { sound: boolean; picture: boolean }
  /** One line of figures, read twice a second. */
  readFigures: () => string
  isMirrored?: boolean
  /** What can be done with this person. */
  children?: ReactNode
}

const LEVEL_EVERY_MS = 100
const FIGURES_EVERY_MS = 500

/** The bar bypasses React: it moves ten times a second. */
function LevelMeter({ name, sound }: Pick<LabTileProps, 'name' | 'sound'>) {
  const meter = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const timer = setInterval(() => {
      // Without a track the level counts as 0. A level of 0.42 becomes 42, which serves both the 0
      // to 100 range of the meter and the width of the bar in percent.
      const level = Math.round((sound?.getVolumeLevel() ?? 0) * 100)
      meter.current?.setAttribute('aria-valuenow', String(level))
      meter.current?.style.setProperty('--level', `${level}%`)
    }, LEVEL_EVERY_MS)
    return () => clearInterval(timer)
  }, [sound])
  return (
    <div
      ref={meter}
      role="meter"
      aria-label={`Volume of ${name}`}
      aria-valuenow={0}
      aria-valuemin={0}
      aria-valuemax={100}
      className="h-1 bg-muted before:block before:h-full before:w-(--level) before:bg-brand-green before:transition-[width]"
    />
  )
}

function Figures({ read }: { read: () => string }) {
  const line = useRef<HTMLParagraphElement>(null)
  // A new `read` restarts the timer. A caller that passed a fresh function on each render could
  // keep pushing the next reading away, so the function should be memoised.
  useEffect(() => {
    const timer = setInterval(() => {
      if (line.current) line.current.textContent = read()
    }, FIGURES_EVERY_MS)
    return () => clearInterval(timer)
  }, [read])
  return <p ref={line} className="min-h-4 truncate text-xs text-muted-foreground tabular-nums" />
}

function Missing({ sound, picture }: LabTileProps['sends']) {
  const chip =
    'flex items-center gap-1 rounded-full bg-black/60 px-2 py-1 text-xs text-white [&>svg]:size-3.5'
  return (
    <div className="absolute top-2 right-2 flex gap-1">
      {!sound && (
        <span className={chip}>
          <MicOff aria-hidden />
          No sound
        </span>
      )}
      {!picture && (
        <span className={chip}>
          <VideoOff aria-hidden />
          No picture
        </span>
      )}
    </div>
  )
}

/** One person: picture, volume, figures and what can be done with them. */
export function LabTile({
  name,
  picture,
  sound,
  sends,
  readFigures,
  isMirrored = false,
  children,
}: LabTileProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // A person without a picture leaves the dark area empty; the effect runs again once a track is
    // there.
    if (!picture || !place.current) return
    picture.play(place.current, { fit: 'cover', mirror: isMirrored })
    // The cleanup stops the track that this run started, even if the prop already holds another
    // one.
    return () => picture.stop()
  }, [picture, isMirrored])
  return (
    <section aria-label={name} className="flex max-w-2xl flex-col overflow-hidden rounded-xl border bg-card">
      <div className="relative aspect-video bg-[#0a1628]">
        <div ref={place} className="absolute inset-0" />
        <Missing {...sends} />
      </div>
      <LevelMeter name={name} sound={sound} />
      <div className="flex flex-col gap-0.5 px-4 pt-3 pb-2">
        <h2 className="truncate text-sm font-semibold tabular-nums">{name}</h2>
        <Figures read={readFigures} />
      </div>
      <div className="px-4 pb-2">{children}</div>
    </section>
  )
}
