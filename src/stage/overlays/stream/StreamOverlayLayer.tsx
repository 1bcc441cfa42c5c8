/*
 * Draws the overlays of a stage over the picture. The layer passes its list to VisibleOverlays,
 * which decides what is on screen and calls drawOverlay back for each overlay it shows. That
 * function looks the type up in DRAWINGS and puts the matching drawing into a box that carries
 * position, stacking and opacity. The drawings receive only the overlay and read its loosely typed
 * settings through textOf, numberOf and safeLink, adding their own fallbacks where a missing value
 * would leave a hole.
 */
import { useState, type ComponentType, type CSSProperties } from 'react'
import { numberOf, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { twoDigits } from '@/lib/time/clockTexts'
import { useCountdown, type Countdown } from '@/lib/time/useCountdown'
import type { StageOverlay } from '../../rules/overlays/stageOverlay'
import { colorsOf, placementOf } from './overlayLooks'
import { VisibleOverlays } from './VisibleOverlays'

type DrawingProps = { overlay: StageOverlay }

function LowerThird({ overlay }: DrawingProps) {
  const subtitle = textOf(overlay.settings.subtitle)
  return (
    <div data-motion="from-far-left" className="rounded-xl px-6 py-3 shadow-float" style={colorsOf(overlay)}>
      <p className="text-xl font-bold">{textOf(overlay.settings.title)}</p>
      {subtitle && <p className="text-sm opacity-90">{subtitle}</p>}
    </div>
  )
}

function Logo({ overlay: { settings } }: DrawingProps) {
  const t = useTranslation()
  const url = safeLink(settings.url)
  // The fallback uses ||, so a size of 0 becomes 80 just like a missing one. Opacity is stored in
  // percent: 50 turns into 0.5 for the style.
  const size = numberOf(settings.size) || 80
  const style = { width: size, height: size, opacity: numberOf(settings.opacity, 100) / 100 }
  return (
    url && (
      <img data-motion="from-nothing" src={url} alt={t('Logo')} className="object-contain" style={style} />
    )
  )
}

function Ticker({ overlay }: DrawingProps) {
  const t = useTranslation()
  const words = textOf(overlay.settings.text) || t('Welcome to the stream!')
  // The text is repeated three times with wide gaps, so one line carries several copies as it
  // crawls. The speed setting is used as the duration of the animation in seconds, so a larger
  // number crawls more slowly, and 0 counts as unset and gives 50 s.
  return (
    <div className="overflow-hidden py-2 font-medium" style={colorsOf(overlay)}>
      <p
        className="hv-overlay-crawl"
        style={{ animationDuration: `${numberOf(overlay.settings.speed) || 50}s` }}
      >
        {[words, words, words].join('\u2003\u2003•\u2003\u2003')}
      </p>
    </div>
  )
}

/**
 * Leaves out the seconds once a whole day remains: 1 day, 2 hours, 3 minutes and 30 seconds give
 * "1d 2h 3m". Below a day each part is padded, so 0, 59 and 5 give "00:59:05". Null gives zeros,
 * which keeps the box at its usual shape.
 */
function formatTimeLeft(left: Countdown | null): string {
  if (!left) return '00:00:00'
  const { days, hours, minutes, seconds } = left
  if (days > 0) return `${days}d ${hours}h ${minutes}m`
  return [hours, minutes, seconds].map(twoDigits).join(':')
}

function TimeLeft({ overlay: { settings } }: DrawingProps) {
  const left = useCountdown(textOf(settings.targetTime))
  // The setting is turned into a real boolean first, because React would print a bare 0 as text.
  return (
    <div className="rounded-xl bg-black/70 px-6 py-3 text-center text-white">
      {!!settings.showLabel && <p className="text-sm text-white/80">{textOf(settings.label)}</p>}
      <p className="text-3xl font-bold tabular-nums">{formatTimeLeft(left)}</p>
    </div>
  )
}

function CallToAction({ overlay }: DrawingProps) {
  const { title, buttonText, url } = overlay.settings
  // The button is drawn even when safeLink accepts nothing; a click then does nothing. The window
  // features keep the opened page from reaching this one through its opener.
  const link = safeLink(url, { contact: true })
  return (
    <div className="rounded-xl px-6 py-4 text-center shadow-float" style={colorsOf(overlay)}>
      <p className="text-lg font-bold">{textOf(title)}</p>
      <button
        type="button"
        className="focus-ring pointer-events-auto mt-2 min-h-11 rounded-lg bg-white px-5 font-semibold text-black"
        onClick={() => link && window.open(link, '_blank', 'noopener,noreferrer')}
      >
        {textOf(buttonText)}
      </button>
    </div>
  )
}

function Reward({ overlay: { settings } }: DrawingProps) {
  const recipient = textOf(settings.recipientName)
  return (
    <div
      data-motion="spin"
      className="rounded-2xl bg-linear-135 from-violet-600 to-pink-500 px-6 py-3 text-center text-white"
    >
      <p className="text-2xl font-bold">{`🪙 +${numberOf(settings.amount)}`}</p>
      {recipient && <p className="text-sm">{recipient}</p>}
    </div>
  )
}

const CONFETTI_COLORS = ['#ff0080', '#00ff80', '#0080ff', '#ff8000', '#ff0000']
const CONFETTI_COUNTS = new Map([
  ['high', 100],
  ['medium', 50],
])

function Confetti({ count, seconds }: { count: number; seconds: number }) {
  // The random styles are made in the state initializer, so they are drawn once per mount and a
  // new render does not make the pieces jump. With 3 seconds, a piece starts after 0 to 3 s and
  // takes 3 to 5 s to run.
  const [pieces] = useState(() =>
    Array.from({ length: count }, (): CSSProperties => ({
      left: `${Math.random() * 100}%`,
      backgroundColor: CONFETTI_COLORS[Math.floor(Math.random() * CONFETTI_COLORS.length)],
      animationDelay: `${Math.random() * seconds}s`,
      animationDuration: `${3 + Math.random() * 2}s`,
    })),
  )
  // The index can serve as the key because the list never changes while the component is mounted.
  return pieces.map((style, index) => <span key={index} className="hv-overlay-confetti" style={style} />)
}

function Celebration({ overlay: { settings } }: DrawingProps) {
  // An intensity that the table does not name, such as "low" or an empty one, gives 25 pieces.
  const count = CONFETTI_COUNTS.get(textOf(settings.intensity)) ?? 25
  const seconds = numberOf(settings.duration) || 3
  // Confetti fixes its pieces at mount, so a changed count or duration must change the key to take
  // effect. A celebration of another type draws nothing.
  return (
    settings.type === 'confetti' && <Confetti key={`${count}-${seconds}`} count={count} seconds={seconds} />
  )
}

/**
 * This is a Map and not a plain object because the type comes from data: "constructor" finds
 * nothing here, while an object would return an inherited function for it. A new kind of overlay
 * needs an entry here to be drawn.
 */
const DRAWINGS = new Map<string, ComponentType<DrawingProps>>([
  ['lower-third', LowerThird],
  ['logo', Logo],
  ['ticker', Ticker],
  ['countdown', TimeLeft],
  ['cta', CallToAction],
  ['token-reward', Reward],
  ['celebration', Celebration],
])

/**
 * Is called for each shown overlay, also while it leaves. A celebration fills the whole layer and
 * ignores its position. An unknown type still gets its box, but an empty one. A zIndex of 0
 * becomes 1, and an opacity of 100 becomes 1.
 */
function drawOverlay(overlay: StageOverlay) {
  const Drawing = DRAWINGS.get(overlay.type)
  const coversAll = overlay.type === 'celebration'
  return (
    <div
      className={coversAll ? 'absolute inset-0' : placementOf(overlay.position, 'bottom-left')}
      style={{ zIndex: overlay.zIndex || 1, opacity: overlay.opacity / 100 }}
    >
      <div data-motion="appear" className={coversAll ? 'size-full' : 'min-w-0'}>
        {Drawing && <Drawing overlay={overlay} />}
      </div>
    </div>
  )
}

/** The visible overlays as a composed recording shows them. It covers the positioned box around it. */
export default function StreamOverlayLayer({ overlays = [] }: { overlays?: readonly StageOverlay[] }) {
  return (
    <div className="hv-overlays z-1000">
      <VisibleOverlays overlays={overlays} draw={drawOverlay} />
    </div>
  )
}
