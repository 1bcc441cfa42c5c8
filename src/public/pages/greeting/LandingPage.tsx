/*
 * Draws a start screen: a greeting with a rotating tagline, three quick links, a card for each
 * session mode and a strip of feature names at the bottom. The greeting and the sparkles are
 * picked once at mount, while the tagline advances on its own animation events. Clicks reach the
 * outer div, where the burst hook turns them into particles, and a particle is taken off the list
 * again through its onDone. Labels are marked with text() at module level and go through t() at
 * render, because the hook that supplies t can't be called outside a component.
 */
import { Activity, ArrowRight, Plus, Settings } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { AmbientGlows } from '@/components/ambient/AmbientGlows'
import { AppLogo } from '@/components/branding/AppLogo'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { ClickBurstParticle } from '@/lib/motion/ClickBurstParticle'
import { useClickBurst } from '@/lib/motion/useClickBurst'
import { randomBetween } from '@/lib/numbers'
import { SESSION_MODES, SessionModeCard } from './SessionModeCard'
import './greeting.css'

const LANDING_TAGLINES = [
  text('Close the deal.'),
  text('Win the room.'),
  text('Pitch it live.'),
  text('Seal the handshake.'),
  text('Own the demo.'),
  text('Land the client.'),
  text('Crush the call.'),
  text('Make it happen.'),
  text('Go live. Go big.'),
  text("Show, don't tell."),
]
/**
 * The page draws this list twice in a row and keys it by index, because each label then occurs
 * twice. The strip is aria-hidden, so no fact should be told only here.
 */
const LANDING_FEATURE_TICKER = [
  text('No downloads'),
  text('HD video'),
  text('Screen sharing'),
  text('Live chat'),
  text('Custom branding'),
  text('Multi-platform'),
  text('Recording'),
  text('Polls & Q&A'),
  text('100+ participants'),
  text('Real-time overlays'),
]
const BURST_SYMBOLS = ['✦', '◆', '●', '▲', '★', '⬥', '⬡', '◉', '✸', '⚡']

/**
 * The label is also the React key, so two actions must not share one. The schedule link appends
 * its own query, which holds as long as the Dashboard address comes without one.
 */
const QUICK_ACTIONS = [
  { Icon: Plus, label: text('Quick Meeting'), to: buildStudioUrl({ type: 'meeting' }) },
  { Icon: ArrowRight, label: text('Join a Room'), to: createPageUrl('Viewer') },
  { Icon: Activity, label: text('Schedule'), to: `${createPageUrl('Dashboard')}?tab=schedule` },
]

/**
 * Takes the local hour, 0 to 23. 11 is still morning, 12 and 17 are afternoon and 18 is evening;
 * the hours after midnight count as morning too.
 */
function greetingAt(hour: number) {
  if (hour < 12) return text('Good morning')
  return hour < 18 ? text('Good afternoon') : text('Good evening')
}

/** Each tagline enters, stays and leaves in one animation, whose end brings the next. */
function RotatingTagline() {
  const t = useTranslation()
  // Only counts up and is wrapped when read: with ten taglines, turn 10 shows index 0 again.
  const [turn, setTurn] = useState(0)
  // The new key makes React mount a fresh span, which restarts the CSS animation. If the span were
  // kept, its finished animation would fire no further end event, and the rotation would stop
  // after one change.
  return (
    <span className="block overflow-hidden">
      <span
        key={turn}
        className="greeting-tagline inline-block whitespace-nowrap"
        onAnimationEnd={() => setTurn(turn + 1)}
      >
        {t(LANDING_TAGLINES[turn % LANDING_TAGLINES.length] ?? '')}
      </span>
    </span>
  )
}

function DriftingSparkles() {
  // The lazy initializer rolls the numbers once per mount. Rolled during render, the sparkles
  // would jump whenever the page renders again, as it does when burst particles come and go. React
  // adds px to the bare width, while opacity stays a plain number.
  const [sparkles] = useState(() =>
    Array.from({ length: 20 }, () => ({
      width: randomBetween(2, 5),
      left: `${randomBetween(0, 100)}%`,
      top: `${randomBetween(0, 100)}%`,
      opacity: randomBetween(0.15, 0.35),
      animationDuration: `${randomBetween(15, 35)}s`,
      animationDelay: `${randomBetween(0, 10)}s`,
    })),
  )
  return sparkles.map((style) => <span key={style.left} className="greeting-sparkle" style={style} />)
}

function Header() {
  const t = useTranslation()
  // On narrow screens the word beside the gear is hidden from sight only, so the link keeps its
  // name for screen readers. The logo has an empty alt because the product name stands next to it.
  return (
    <header className="relative flex items-center gap-3 p-6">
      <AppLogo size={40} alt="" className="greeting-bob hover:rotate-6" />
      <div className="grow">
        <p className="font-semibold">Halvo Studio</p>
        <p className="flex items-center gap-1.5 text-xs text-muted-foreground before:size-1.5 before:animate-breathe before:rounded-full before:bg-success">
          {t('Ready')}
        </p>
      </div>
      <Button asChild variant="outline">
        <Link to={createPageUrl('Dashboard')}>
          <Settings aria-hidden />
          <span className="max-sm:sr-only">{t('Admin')}</span>
        </Link>
      </Button>
    </header>
  )
}

/** A start screen that greets by the time of day, and offers the three kinds of session. */
export default function LandingPage() {
  const t = useTranslation()
  // Read once, so a page left open past noon keeps its morning greeting until it mounts again.
  const [greeting] = useState(() => greetingAt(new Date().getHours()))
  // The handler sits on the outermost element, so clicks on links and cards bubble up and burst as
  // well.
  const { particles, handleClick, removeParticle } = useClickBurst({ emojis: BURST_SYMBOLS })
  // The ticker is as wide as its content, and overflow-clip on this div keeps it from making the
  // page scroll sideways. The role says that the click handler adds nothing a keyboard user would
  // miss.
  return (
    <div
      role="presentation"
      className="dark greeting-grid flex min-h-dvh flex-col overflow-clip text-foreground"
      onClick={handleClick}
    >
      <div aria-hidden className="pointer-events-none fixed inset-0 motion-reduce:hidden max-sm:hidden">
        <AmbientGlows />
        <DriftingSparkles />
      </div>
      <Header />
      <main className="relative mx-auto flex w-full max-w-5xl grow flex-col justify-center gap-8 p-6">
        <h1 className="text-center text-3xl font-bold tracking-tight sm:text-6xl/[1.15]">
          {t(greeting)}.<RotatingTagline />
        </h1>
        <nav className="flex animate-fade-in flex-wrap justify-center gap-2 [animation-delay:0.6s]">
          {QUICK_ACTIONS.map(({ Icon, label, to }) => (
            <Button key={label} asChild variant="outline" className="rounded-full">
              <Link to={to}>
                <Icon aria-hidden />
                {t(label)}
              </Link>
            </Button>
          ))}
        </nav>
        <div className="grid gap-5 md:grid-cols-3">
          {SESSION_MODES.map((mode, index) => (
            <SessionModeCard key={mode.id} mode={mode} index={index} />
          ))}
        </div>
      </main>
      <div aria-hidden className="greeting-ticker flex w-max py-6 text-muted-foreground">
        {[...LANDING_FEATURE_TICKER, ...LANDING_FEATURE_TICKER].map((feature, index) => (
          <span
            key={index}
            className="flex items-center gap-3 pr-12 before:size-1.5 before:rounded-full before:bg-brand-gradient"
          >
            {t(feature)}
          </span>
        ))}
      </div>
      {particles.map(({ id, ...particle }) => (
        <ClickBurstParticle key={id} {...particle} onDone={() => removeParticle(id)} />
      ))}
    </div>
  )
}
