import { MicOff } from 'lucide-react'
import type { CSSProperties } from 'react'
import { choiceOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import './orb.css'

const OXA_ORB_MOODS = [
  'idle',
  'listening',
  'thinking',
  'working',
  'waiting',
  'done',
  'error',
  'paused',
] as const
const OXA_ORB_BURST_ANGLES = [0, 60, 120, 180, 240, 300]

export interface OxaOrbProps {
  size?: number
  /** Any value outside the orb's moods is drawn as "idle". */
  mood?: string
  /** The assistant can't hear the room. */
  deaf?: boolean
  still?: boolean
  /** Without one the orb is hidden from assistive technology. */
  label?: string
  className?: string
}

/** The assistant's face. */
export function OxaOrb({ size = 32, mood, deaf = false, still = false, label, className }: OxaOrbProps) {
  const shown = choiceOf(mood, OXA_ORB_MOODS, 'idle')
  return (
    <span
      className={cn('oxa-orb', className)}
      style={{ fontSize: size }}
      data-mood={shown}
      data-still={still || undefined}
      {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
    >
      <span className="oxa-orb-halo" />
      {(shown === 'listening' || shown === 'waiting') && <span className="oxa-orb-ring" />}
      {shown === 'listening' && <span className="oxa-orb-ring oxa-orb-second" />}
      <span className="oxa-orb-body">
        <span className="oxa-orb-swirl" />
        <span className="oxa-orb-shine" />
        <span className="oxa-orb-eyes">
          <span className="oxa-orb-eye" />
          <span className="oxa-orb-eye oxa-orb-second" />
        </span>
      </span>
      {shown === 'thinking' && <span className="oxa-orb-dots" />}
      {shown === 'working' && <span className="oxa-orb-pen" />}
      {shown === 'done' &&
        OXA_ORB_BURST_ANGLES.map((angle) => (
          <span
            key={angle}
            className="oxa-orb-spark"
            style={{ '--oxa-burst-angle': `${angle}deg` } as CSSProperties}
          />
        ))}
      {deaf && (
        <span className="oxa-orb-deaf">
          <MicOff />
        </span>
      )}
    </span>
  )
}

/** The assistant's face, without motion, where people have their photo. */
export const OxaAvatar = ({ size = 36 }: { size?: number }) => (
  <span aria-hidden className="grid shrink-0 place-items-center" style={{ width: size, height: size }}>
    <OxaOrb still size={Math.round(size * 0.82)} />
  </span>
)

/** The assistant's name, which is never translated, with a badge that says she is an AI. */
export function OxaNameTag() {
  const t = useTranslation()
  return (
    <span className="inline-flex items-center gap-1.5 font-semibold">
      <span translate="no">Oxa</span>
      <span className="rounded bg-highlight/20 px-1 text-[0.625rem] leading-4 tracking-wide text-violet-700 dark:text-violet-200">
        {t('AI')}
      </span>
    </span>
  )
}
