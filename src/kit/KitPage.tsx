/*
 * Draws a gallery of interface pieces, with a list of links beside or above it. The sections come
 * from the modules in `./sections`, gathered once when this module loads, and both the links and
 * the page body run through that same list. The chosen theme lives in `KitPage`, which hands it to
 * the switch and to each section. For 'dark' and 'light' the class on the document root does the
 * work; for 'both' each section is drawn twice in panes.
 */
import { useEffect, useState, type ReactNode } from 'react'
import { FloatingLayer } from '@/components/ui/FloatingLayer'
import { Tabs, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TooltipProvider } from '@/components/ui/Tooltip'
import { cn } from '@/lib/look/classNames'
import { installForcedStates } from './forcedStates'
import type { KitSection } from './kitSection'

/**
 * `eager` loads the modules at once, so the list is complete before the first render. A new file
 * in that folder joins by exporting `section`, and its `order` sets its place.
 */
const SECTIONS = Object.values(
  import.meta.glob<KitSection>('./sections/*.tsx', { eager: true, import: 'section' }),
).toSorted((one, other) => one.order - other.order)

type Theme = 'dark' | 'light' | 'both'

const isTheme = (value: unknown): value is Theme => value === 'dark' || value === 'light' || value === 'both'

/** `/__kit?theme=light` opens in that theme, so that a picture of it can be asked for. */
function useGalleryTheme(): [Theme, (theme: string) => void] {
  // The address is read once, for the first render. A missing or unknown theme, such as
  // `?theme=blue`, gives 'dark'.
  const [theme, setTheme] = useState<Theme>(() => {
    const asked = new URLSearchParams(window.location.search).get('theme')
    return isTheme(asked) ? asked : 'dark'
  })
  // 'both' leaves the root dark, as only 'light' removes the class. The cleanup puts back what was
  // there before, so leaving the gallery doesn't change the theme elsewhere.
  useEffect(() => {
    const root = document.documentElement
    const before = root.classList.contains('dark')
    root.classList.toggle('dark', theme !== 'light')
    return () => void root.classList.toggle('dark', before)
  }, [theme])
  // The tabs report a plain string, so the guard narrows it to `Theme` and ignores anything else.
  return [theme, (next) => isTheme(next) && setTheme(next)]
}

function ThemeSwitch({ theme, onChange }: { theme: Theme; onChange: (theme: string) => void }) {
  return (
    <Tabs value={theme} onValueChange={onChange}>
      <TabsList aria-label="Theme">
        <TabsTrigger value="dark">Dark</TabsTrigger>
        <TabsTrigger value="light">Light</TabsTrigger>
        <TabsTrigger value="both">Both</TabsTrigger>
      </TabsList>
    </Tabs>
  )
}

/** A pane in a theme of its own; what opens in it keeps that theme. */
function ThemePane({ theme, children }: { theme: 'dark' | 'light'; children: ReactNode }) {
  return (
    <div className={cn(theme, 'min-w-0 rounded-xl border bg-background p-4 text-foreground sm:p-6')}>
      <FloatingLayer>{children}</FloatingLayer>
    </div>
  )
}

/**
 * With 'both', `Content` is mounted twice and each copy has its own state, so something opened in
 * the dark pane stays closed in the light one.
 */
function Section({ section: { id, title, about, Content }, theme }: { section: KitSection; theme: Theme }) {
  return (
    <section id={id} aria-labelledby={`${id}-title`} className="scroll-mt-28 lg:scroll-mt-8">
      <h2 id={`${id}-title`} className="text-xl font-semibold">
        <a href={`#${id}`} className="focus-ring rounded-sm hover:text-primary">
          {title}
        </a>
      </h2>
      <p className="mt-1 mb-5 max-w-reading text-sm text-muted-foreground">{about}</p>
      {theme === 'both' ? (
        <div className="grid gap-4 xl:grid-cols-2">
          <ThemePane theme="dark">
            <Content />
          </ThemePane>
          <ThemePane theme="light">
            <Content />
          </ThemePane>
        </div>
      ) : (
        <Content />
      )}
    </section>
  )
}

/**
 * Each link points to the `id` that `Section` puts on its element, so ids must be unique among the
 * sections.
 */
function SectionLinks() {
  return (
    <nav aria-label="Sections" className="flex gap-1 overflow-x-auto [scrollbar-width:none] lg:flex-col">
      {SECTIONS.map(({ id, title }) => (
        <a
          key={id}
          href={`#${id}`}
          className="flex h-8 shrink-0 items-center rounded-lg px-3 text-sm text-muted-foreground transition-colors hover:bg-accent hover:text-accent-foreground focus-visible:outline-2 focus-visible:-outline-offset-2 focus-visible:outline-ring pointer-coarse:h-11"
        >
          {title}
        </a>
      ))}
    </nav>
  )
}

/** The interface kit in all its states. Only for those who build: it never ships. */
export default function KitPage() {
  const [theme, setTheme] = useGalleryTheme()
  // The empty list runs this once per mount, and a function that it returns would serve as the
  // cleanup.
  useEffect(installForcedStates, [])
  // The browser looked for the anchor before this page had loaded.
  useEffect(() => document.getElementById(window.location.hash.slice(1))?.scrollIntoView(), [])
  // The width limit is dropped for 'both', because two panes side by side need the room.
  return (
    <TooltipProvider>
      <div className="min-h-dvh lg:grid lg:grid-cols-[15rem_minmax(0,1fr)]">
        <header className="sticky top-0 z-10 flex flex-col gap-3 border-b bg-sidebar p-3 lg:h-dvh lg:gap-6 lg:overflow-y-auto lg:border-r lg:border-b-0 lg:p-5">
          <div className="flex items-center justify-between gap-3 lg:flex-col lg:items-start">
            <h1 className="text-base font-semibold tracking-tight lg:text-xl">Interface kit</h1>
            <ThemeSwitch theme={theme} onChange={setTheme} />
          </div>
          <SectionLinks />
        </header>
        <main
          className={cn(
            'mx-auto flex w-full flex-col gap-16 px-4 py-8 sm:px-8 lg:py-12',
            theme !== 'both' && 'max-w-page',
          )}
        >
          {SECTIONS.map((section) => (
            <Section key={section.id} section={section} theme={theme} />
          ))}
        </main>
      </div>
    </TooltipProvider>
  )
}
