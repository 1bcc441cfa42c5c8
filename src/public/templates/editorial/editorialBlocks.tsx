/*
 * Supplies the building blocks of the editorial page: strip, header, countdown, poster, sections
 * and questions. They receive their content as props, and the header's links lead to the ids that
 * are given to the sections. Sections wrap their parts in a reveal that reacts once to scrolling.
 * Apart from that and the open or closed state of a question, the blocks keep no state.
 */
import { ArrowRight, ChevronDown, Minus } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { twoDigits } from '@/lib/time/clockTexts'
import type { LandingContent } from '../../model/landing/landingContent'
import { useStartCountdown } from '../../registration-form/pieces/CountdownBoxes'
import type { LandingProps } from '../../registration-form/registrationTypes'
import { Picture, scrollToForm } from '../pieces/pieces'

/** Rises out of a blur when it first comes into view, also when it is taller than the window. */
function Reveal({
  delay = 0,
  className,
  children,
}: {
  /**
   * In seconds; it becomes the `transition-delay` of the wrapper.
   */
  delay?: number
  className?: string
  children: ReactNode
}) {
  // The element stays in the page from the start and only `data-seen` changes, so the observer has
  // something to measure and the layout does not depend on the reveal.
  const element = useRef<HTMLDivElement>(null)
  const [isSeen, setIsSeen] = useState(false)
  // Watches until the first contact and then stops: setting `isSeen` runs the cleanup, which
  // disconnects the observer, and the next run returns early. Scrolling away therefore cannot hide
  // the element again. No threshold is set, so a single visible edge is enough, which is why
  // height does not matter. The margin cuts 8% off the bottom: in a window 1000 pixels high, the
  // element has to reach 80 pixels above the lower edge.
  useEffect(() => {
    if (isSeen || !element.current) return undefined
    const watch = new IntersectionObserver(
      (entries) => setIsSeen(entries.some((entry) => entry.isIntersecting)),
      { rootMargin: '0px 0px -8%' },
    )
    watch.observe(element.current)
    return () => watch.disconnect()
  }, [isSeen])
  return (
    <div
      ref={element}
      data-seen={isSeen}
      style={{ transitionDelay: `${delay}s` }}
      className={cn('editorial-reveal', className)}
    >
      {children}
    </div>
  )
}

/** Two times ten copies: the strip moves by half its width, so nobody sees it start over. */
export function EditorialMarquee({ line }: { line: string }) {
  // Each copy carries its gap as padding on its right side, the last one included. All twenty are
  // thus equally wide, and half the strip is exactly ten copies; a gap between the copies would
  // shift the seam. Screen readers skip the strip, which would repeat the line twenty times.
  return (
    <div aria-hidden className="overflow-hidden bg-(--ink) py-2.5 text-(--paper)">
      <div className="editorial-marquee editorial-caps flex w-max">
        {Array.from({ length: 20 }, (_, copy) => (
          <span
            key={copy}
            className="flex items-center gap-6 pr-6 before:size-1.5 before:rounded-full before:bg-(--brand-accent)"
          >
            {line}
          </span>
        ))}
      </div>
    </div>
  )
}

/**
 * `brand` is the name under which visitors know the platform, `links` are the page's sections.
 * Without `action`, nobody can register.
 */
export function EditorialHeader({
  brand,
  name,
  links,
  action,
}: {
  brand: string
  name: string
  /**
   * Each id is that of a section on the page, without the `#`. Every entry is drawn as it comes,
   * so the caller has to drop those without a label.
   */
  links: readonly (readonly [id: string, label: string])[]
  action: string
}) {
  const t = useTranslation()
  // The badge shows the first character of the name. `Array.from` splits by code points, so an
  // emoji at the start is not cut in half as `name[0]` would do, and an empty name gives "H". The
  // links disappear on narrow screens, while the button stays and scrolls to the form.
  return (
    <header className="sticky top-0 z-10 border-b bg-(--paper)/85 backdrop-blur-md">
      <div className="mx-auto flex h-16 max-w-page items-center gap-3 px-5">
        <span
          aria-hidden
          className="editorial-serif grid size-9 shrink-0 place-items-center rounded-lg bg-(--ink) text-xl text-(--paper)"
        >
          {Array.from(name)[0]?.toUpperCase() ?? 'H'}
        </span>
        <div className="min-w-0 flex-1 *:truncate">
          <p className="text-sm font-semibold">{name}</p>
          <p className="editorial-caps text-muted-foreground max-sm:hidden">
            {t('{name} EVENT EXPERIENCE', { name: brand.toUpperCase() })}
          </p>
        </div>
        <nav className="mr-6 flex gap-8 text-sm max-md:hidden">
          {links.map(([id, label]) => (
            <a key={id} href={`#${id}`} className="focus-ring hover:underline">
              {label}
            </a>
          ))}
        </nav>
        {action && (
          <Button className="rounded-full shadow-lg shadow-primary/30" onClick={scrollToForm}>
            {action}
            <ArrowRight aria-hidden />
          </Button>
        )}
      </div>
    </header>
  )
}

/**
 * The first entry of each pair is the key under which the countdown holds its number, the second
 * the name to be translated when drawn. The order is that of the tiles, which sit in a grid of
 * four columns.
 */
const UNITS = [
  ['days', text('Days')],
  ['hours', text('Hours')],
  ['minutes', text('Minutes')],
  ['seconds', text('Seconds')],
] as const

export function EditorialCountdownTiles(page: LandingProps) {
  const t = useTranslation()
  const countdown = useStartCountdown(page)
  // Without a countdown there are no tiles at all, rather than four zeros. The check has to follow
  // both hooks, which must run on every render.
  if (!countdown) return null
  return (
    <div role="timer" className="grid max-w-md grid-cols-4 gap-2">
      {UNITS.map(([unit, name]) => (
        <p
          key={unit}
          className="flex flex-col items-center gap-1 border border-t-2 border-t-(--brand-accent) bg-card py-3"
        >
          <span className="editorial-serif text-4xl">{twoDigits(countdown[unit])}</span>
          <span className="editorial-caps text-muted-foreground">{t(name)}</span>
        </p>
      ))}
    </div>
  )
}

/** A poster of the session; the host's picture lies over it when there is one. */
export function EditorialHeroVisual({
  content: { image, logo, name, typeLabel },
  date,
}: {
  content: LandingContent
  /**
   * Already formatted by the caller, and not always a day: it can also be a text such as "Coming
   * Soon".
   */
  date: string
}) {
  const t = useTranslation()
  // The title and labels are always drawn, and the picture comes after them in the markup, so it
  // covers them. The event's image goes before its logo. The dark gradient on top is drawn only if
  // one of the two exists; otherwise it would dim the poster's own text.
  return (
    <div className="editorial-poster relative flex aspect-4/5 flex-col justify-between overflow-hidden rounded-3xl p-7 text-(--paper) shadow-2xl">
      <div className="editorial-sheen absolute -inset-y-10 left-1/4 w-1/2 bg-linear-to-r from-transparent via-(--brand-accent)/15 to-transparent" />
      <p className="editorial-caps flex flex-wrap justify-between gap-x-2 *:whitespace-nowrap">
        <span>[ {t(typeLabel)} ]</span>
        <span>{date}</span>
      </p>
      <div>
        <p className="editorial-caps opacity-70">{t('SESSION TITLE')}</p>
        <p className="editorial-serif mt-2 line-clamp-4 text-5xl">{name}</p>
      </div>
      <Picture
        src={image || logo}
        alt={name || t('Event')}
        className="absolute inset-0 size-full bg-(--ink) object-cover"
      />
      {(image || logo) && (
        <div className="absolute inset-0 bg-linear-to-t from-black/55 to-transparent to-50%" />
      )}
    </div>
  )
}

export function EditorialSection({
  id,
  kicker,
  title,
  subtitle,
  children,
}: {
  /**
   * Needed only where a link leads to the section; the others go without.
   */
  id?: string
  kicker: string
  title: string
  subtitle?: string
  children: ReactNode
}) {
  // Kicker, title and subtitle follow each other with delays of 0, 0.08 and 0.14 seconds. The body
  // has its own reveal, so a long one below the heading waits until it is scrolled to.
  // `scroll-mt-14` keeps a distance from the window's top when a link jumps here, since the sticky
  // header lies over that area.
  return (
    <section
      id={id}
      className="grid scroll-mt-14 gap-8 border-t py-14 sm:py-24 lg:grid-cols-[2fr_3fr] lg:gap-16"
    >
      <div className="flex flex-col gap-4">
        <Reveal className="editorial-caps flex items-center gap-3 text-muted-foreground before:h-px before:w-8 before:bg-(--brand-accent)">
          {kicker}
        </Reveal>
        <Reveal delay={0.08}>
          <h2 className="editorial-serif max-w-[18ch] text-4xl sm:text-6xl">{title}</h2>
        </Reveal>
        {subtitle && (
          <Reveal delay={0.14} className="text-muted-foreground">
            {subtitle}
          </Reveal>
        )}
      </div>
      <Reveal className="min-w-0">{children}</Reveal>
    </section>
  )
}

export function EditorialFaqItem({ item, index }: { item: LandingContent['faq'][number]; index: number }) {
  // The first question starts open. Each item has its own state, so opening one does not close
  // another.
  const [isOpen, setIsOpen] = useState(index === 0)
  const Icon = isOpen ? Minus : ChevronDown
  // The answer stays in the markup while closed, so that its height can be animated. `inert` then
  // keeps it out of reach of the keyboard and of screen readers. An open answer is limited to the
  // height of `max-h-60` and scrolls inside it when it is longer.
  return (
    <div className="border-b">
      <button
        type="button"
        aria-expanded={isOpen}
        className="focus-ring flex w-full items-center gap-4 py-5 text-left"
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className="editorial-caps shrink-0 text-muted-foreground">{twoDigits(index + 1)}</span>
        <span className="editorial-serif flex-1 text-2xl">{item.question}</span>
        <Icon aria-hidden className="size-8 shrink-0 rounded-full border p-2" />
      </button>
      <div
        inert={!isOpen}
        className={cn(
          'overflow-y-auto duration-300 motion-safe:transition-all',
          isOpen ? 'max-h-60' : 'max-h-0 opacity-0',
        )}
      >
        <p className="pb-6 pl-8 text-muted-foreground">{item.answer}</p>
      </div>
    </div>
  )
}
