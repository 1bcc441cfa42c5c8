/*
 * Lists the three session modes and draws one of them as a card that is a single large link into
 * the studio. The mode's id goes into the studio address, and its colours and texts fill the card,
 * so code that maps the list gets a card for a new entry without further work. The tilt bypasses
 * React state: the mouse handler writes a transform straight to the element, and leaving the card
 * removes it.
 */
import { ArrowRight, Radio, Users, Video, Zap } from 'lucide-react'
import type { MouseEvent } from 'react'
import { Link } from 'react-router'
import { text, useTranslation } from '@/lib/language/translate'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { cn } from '@/lib/look/classNames'

/**
 * The const assertion keeps each id a literal type, so the address builder receives 'meeting',
 * 'webinar' or 'livestream' and not any string. Colour classes are spelled out in full because
 * Tailwind finds them by scanning the source, and would generate nothing for names pieced together
 * at run time.
 */
export const SESSION_MODES = [
  {
    id: 'meeting',
    Icon: Users,
    colors: 'from-violet-600 to-purple-600',
    title: text('Meeting'),
    action: text('Start a Meeting'),
    tagline: text('Face-to-face, anywhere'),
    chips: [text('100 people'), text('Screen share'), text('Reactions'), text('Record')],
  },
  {
    id: 'webinar',
    Icon: Video,
    colors: 'from-blue-600 to-indigo-600',
    title: text('Webinar'),
    action: text('Host a Webinar'),
    tagline: text('Present to up to 1,000 people'),
    chips: [text('Polls & Q&A'), text('Slides'), text('Registration'), text('Analytics')],
  },
  {
    id: 'livestream',
    Icon: Radio,
    colors: 'from-emerald-700 to-cyan-700',
    title: text('Live Stream'),
    action: text('Go Live'),
    tagline: text('Stream everywhere'),
    chips: [text('Multi-platform'), text('Overlays'), text('Branding'), text('Chat')],
  },
] as const

/**
 * Measures currentTarget, the whole card, because the event's target is often a child under the
 * pointer.
 */
function tiltTowards({ currentTarget: card, clientX, clientY }: MouseEvent<HTMLElement>) {
  const { left, top, width, height } = card.getBoundingClientRect()
  // Both values run from -0.5 at the left or top edge to 0.5 at the opposite one, with 0 in the
  // middle. On a card 400 px wide, a pointer 300 px from its left edge gives across = 0.25.
  const [across, down] = [(clientX - left) / width - 0.5, (clientY - top) / height - 0.5]
  // An across of 0.25 turns the card by 6 degrees, and an edge gives the largest turn, 12. The
  // minus makes both axes agree: the side under the pointer sinks away from the viewer.
  card.style.transform = `perspective(1000px) rotateX(${-24 * down}deg) rotateY(${24 * across}deg)`
}

/** Starts one kind of session; the card leans towards the pointer. */
export function SessionModeCard({ mode, index }: { mode: (typeof SESSION_MODES)[number]; index: number }) {
  const t = useTranslation()
  // The aria-label replaces the card's content as the link's name, so a screen reader hears just
  // the action. Entry delays grow with the index: 0.15, 0.25 and 0.35 seconds for three cards.
  // Transform is absent from the style prop, so a render leaves the tilt alone.
  return (
    <Link
      to={buildStudioUrl({ type: mode.id })}
      aria-label={t(mode.action)}
      style={{ animationDelay: `${0.15 + 0.1 * index}s` }}
      className="group focus-ring flex animate-rise flex-col gap-4 rounded-2xl border bg-card p-6 transition duration-300 hover:shadow-2xl hover:shadow-primary/25"
      onMouseMove={tiltTowards}
      onMouseLeave={({ currentTarget }) => currentTarget.style.removeProperty('transform')}
    >
      <span
        style={{ animationDelay: `${0.3 * index}s` }}
        className={cn(
          'greeting-bob grid size-14 place-items-center rounded-xl bg-linear-135 transition group-hover:-rotate-6',
          mode.colors,
        )}
      >
        <mode.Icon aria-hidden />
      </span>
      <div>
        <h2 className="text-2xl font-semibold">{t(mode.title)}</h2>
        <p className="text-muted-foreground">{t(mode.tagline)}</p>
      </div>
      <ul className="flex grow flex-wrap content-start gap-1.5 text-xs opacity-70 transition group-hover:opacity-100">
        {mode.chips.map((chip) => (
          <li key={chip} className="rounded-full border px-2.5 py-1">
            {t(chip)}
          </li>
        ))}
      </ul>
      <span
        className={cn('flex items-center gap-2 rounded-xl bg-linear-to-r p-3 font-semibold', mode.colors)}
      >
        <Zap aria-hidden className="size-4" />
        {t(mode.action)}
        <ArrowRight aria-hidden className="ml-auto size-4 transition group-hover:translate-x-1" />
      </span>
    </Link>
  )
}
