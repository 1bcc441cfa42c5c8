import { useEffect, useEffectEvent, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { StageInsets } from '@/elements/layer/StageInsets'
import { readTalkingPoint, type TalkingPointStyle } from '@/elements/records/talkingPoint'
import { cn } from '@/lib/look/classNames'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { readLiveBranding } from '@/stage/rules/branding/liveBranding'
import './talkingPoint.css'

const EXIT_MS = 300

const AT_BOTTOM = 'mb-3 max-h-40 max-w-[90%] self-end justify-self-center shadow-float'
const SHAPES: Record<TalkingPointStyle, string> = {
  headline:
    'max-h-[70%] max-w-[80%] flex-col place-self-center rounded-2xl px-[1.1em] py-[0.8em] text-center text-2xl leading-tight font-bold tracking-tight shadow-2xl backdrop-blur @3xl:text-5xl',
  pill: `${AT_BOTTOM} rounded-[2em] px-[1.3em] py-[0.6em] text-sm font-semibold @xl:text-lg`,
  'lower-third': `${AT_BOTTOM} rounded-xl px-[1.1em] py-[0.7em] font-semibold @xl:text-2xl`,
  ribbon: 'max-h-40 justify-center self-end px-[1.1em] py-[0.7em] font-semibold @xl:text-2xl',
}

/** Whether the banner's time is up. Calls `onGone` after its exit. A new message starts it anew. */
function useAutoHide(message: string, afterMs: number, onGone?: () => void): boolean {
  const [isLeaving, setLeaving] = useState(false)
  const gone = useEffectEvent(() => onGone?.())
  useEffect(() => {
    if (afterMs <= 0) return undefined
    const pending = [setTimeout(() => setLeaving(true), afterMs), setTimeout(gone, afterMs + EXIT_MS)]
    return () => {
      pending.forEach(clearTimeout)
      setLeaving(false)
    }
  }, [message, afterMs])
  return isLeaving
}

interface TalkingPointBannerProps {
  talkingPoint: unknown
  onAutoHide?: () => void
  /** The banner was taken off the stage and plays its exit. */
  isLeaving?: boolean
  /** The room's brand, for a record without colors of its own. */
  branding?: unknown
}

/** A short message over the stage, as ribbon, pill, lower third or headline. */
export function TalkingPointBanner({
  talkingPoint,
  onAutoHide,
  isLeaving,
  branding,
}: TalkingPointBannerProps) {
  const point = readTalkingPoint(talkingPoint)
  const { font, primaryColor, accentColor } = readLiveBranding(branding)
  const isTimeUp = useAutoHide(point.text, point.auto_hide_ms, onAutoHide)
  useGoogleFonts([font])
  if (!point.text) return null
  const background =
    textOf(recordOf(talkingPoint).background) || `linear-gradient(135deg, ${primaryColor}, ${accentColor})`
  return (
    <StageInsets className="z-50 overflow-hidden p-0">
      <div
        key={point.style}
        role="status"
        data-style={point.style}
        data-leaving={isLeaving || isTimeUp || undefined}
        className={cn('talking-point flex items-center gap-[0.5em] overflow-hidden', SHAPES[point.style])}
        style={{ background, color: point.color, fontFamily: `"${font}", var(--font-sans)` }}
      >
        {point.icon && <span aria-hidden>{point.icon}</span>}
        <span className="line-clamp-4 min-w-0 wrap-anywhere whitespace-pre-line in-data-[style=headline]:line-clamp-none">
          {point.text}
        </span>
      </div>
    </StageInsets>
  )
}

/** A classic talking point on stage. In a preview, and while only its host sees it, it does not hide. */
export default function TalkingPointRenderer({
  element,
  isStaged,
  stage,
  onClose,
  isLeaving,
}: ElementRendererProps) {
  const stays = isStaged || stage.view === 'preview'
  const point = stays ? { ...element.data, auto_hide_ms: 0 } : element.data
  return (
    <TalkingPointBanner
      talkingPoint={point}
      branding={stage.branding}
      onAutoHide={onClose}
      isLeaving={isLeaving}
    />
  )
}
