import { useEffect, useRef, type ReactNode } from 'react'
import type { LocalAudioTrack, LocalVideoTrack, RemoteAudioTrack, RemoteVideoTrack } from '../tracks'

interface LabTileProps {
  name: string
  picture: LocalVideoTrack | RemoteVideoTrack | null | undefined
  sound: LocalAudioTrack | RemoteAudioTrack | null | undefined
  /** One line of figures, read each second. */
  readFigures: () => string
  isMirrored?: boolean
  children?: ReactNode
}

const LEVEL_EVERY_MS = 100

/** The bar bypasses React: it moves ten times a second. */
function LevelMeter({ name, sound }: Pick<LabTileProps, 'name' | 'sound'>) {
  const meter = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const timer = setInterval(() => {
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
      className="h-1.5 overflow-hidden rounded-full bg-muted before:block before:h-full before:w-(--level) before:rounded-full before:bg-brand-green before:transition-[width]"
    />
  )
}

function Figures({ read }: { read: () => string }) {
  const line = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    const timer = setInterval(() => {
      if (line.current) line.current.textContent = read()
    }, 500)
    return () => clearInterval(timer)
  }, [read])
  return <p ref={line} className="min-h-4 truncate text-xs text-muted-foreground tabular-nums" />
}

/** One person: picture, volume, figures and what can be done with them. */
export function LabTile({ name, picture, sound, readFigures, isMirrored = false, children }: LabTileProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!picture || !place.current) return
    picture.play(place.current, { fit: 'cover', mirror: isMirrored })
    return () => picture.stop()
  }, [picture, isMirrored])
  return (
    <section aria-label={name} className="flex flex-col gap-3 rounded-xl border bg-card p-3">
      <div className="relative grid aspect-video place-items-center overflow-hidden rounded-lg bg-[#0a1628] text-sm text-slate-400">
        {!picture && <span>No picture</span>}
        <div ref={place} className="absolute inset-0" />
      </div>
      <div className="flex flex-col gap-1.5 px-1">
        <h2 className="truncate text-sm font-medium tabular-nums">{name}</h2>
        <LevelMeter name={name} sound={sound} />
        <Figures read={readFigures} />
      </div>
      <div className="flex flex-wrap gap-2">{children}</div>
    </section>
  )
}
