/*
 * Puts the loading pictures and loading states side by side so that they can be compared on a dark
 * and a light ground. Scenes draws the full set of LOADER_SCENES for one tone, and Loaders calls
 * it twice before showing LoaderScene in its variants and LoaderMark in its brands. Nothing here
 * holds state or waits for anything: the loaders are simply mounted and stay. The tone travels as
 * a prop and also picks the ground's classes from GROUNDS, so picture and background agree.
 */
import type { CSSProperties } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { LoaderPicture } from '@/components/loading/LoaderPicture'
import { LoaderScene } from '@/components/loading/LoaderScene'
import type { LoaderTone } from '@/components/loading/loaderTone'
import { LOADER_SCENES } from '@/lib/loader/loaderScenes'
import { cn } from '@/lib/look/classNames'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen } from '../Specimen'

/**
 * Keyed by LoaderTone, so a tone added to that type fails to compile until it has a ground here.
 * The leading dark or light class sets the theme for what is inside, whatever theme the page
 * around it has.
 */
const GROUNDS: Record<LoaderTone, string> = {
  dark: 'dark bg-background text-foreground',
  light: 'light bg-background text-foreground',
}
/**
 * The three forms a brand takes here: two fixed words and an object of two colors. The name is
 * also the React key, so it has to stay unique.
 */
const BRANDS: { name: string; brand: LoaderBrand }[] = [
  { name: 'The product', brand: 'product' },
  { name: 'Owner not known yet', brand: 'neutral' },
  { name: "An owner's colors", brand: { primary: '#e11d48', accent: '#fbbf24' } },
]

/** All loader pictures at once; a page shows only one of them. */
function Scenes({ tone }: { tone: LoaderTone }) {
  // The cast is needed because CSSProperties knows no custom properties such as --sl-size. The
  // size follows narrow windows and stops at 256 pixels: a window 400 pixels wide gives 248, one
  // of 500 would give 310 and so gets 256.
  return (
    <div className={cn('flex flex-wrap justify-around gap-4 rounded-xl border p-6', GROUNDS[tone])}>
      {LOADER_SCENES.map((scene) => (
        <span
          key={scene.id}
          className="sl sl--bare"
          data-sl-tone={tone}
          style={{ '--sl-size': 'min(62vw, 256px)' } as CSSProperties}
        >
          <LoaderPicture scene={scene} />
        </span>
      ))}
    </div>
  )
}

function Loaders() {
  // The as const on the two tones keeps them as literals; as plain strings they would fit neither
  // the tone prop nor the index into GROUNDS. The brand marks and the page variant stand outside
  // those grounds, so they carry the dark class themselves to match their dark tone.
  return (
    <div className="flex flex-col gap-8">
      <Scenes tone="dark" />
      <Scenes tone="light" />
      <div className="grid gap-6 lg:grid-cols-2">
        {(['dark', 'light'] as const).map((tone) => (
          <div key={tone} className={cn('flex flex-col gap-6 rounded-xl border p-4', GROUNDS[tone])}>
            <Specimen name="panel: the place of a list or card">
              <LoaderScene tone={tone} label="Loading recordings…" />
            </Specimen>
            <Specimen name="compact: in a small card">
              <LoaderScene tone={tone} variant="compact" label="Loading guests…" />
            </Specimen>
            <Specimen name="inline: in a row">
              <LoaderScene tone={tone} variant="inline" label={LONG_TEXT} />
            </Specimen>
          </div>
        ))}
      </div>
      <div className="flex flex-wrap gap-8">
        {BRANDS.map(({ name, brand }) => (
          <Specimen key={name} name={name}>
            <LoaderMark size={132} tone="dark" brand={brand} className="dark rounded-xl bg-background p-4" />
          </Specimen>
        ))}
      </div>
      <Specimen name="page: the first view of a page, centered in the window">
        <LoaderScene
          variant="page"
          tone="dark"
          label="Opening your event…"
          className="dark rounded-xl bg-background"
        />
      </Specimen>
    </div>
  )
}

export const section: KitSection = {
  id: 'loaders',
  title: 'Loaders',
  about:
    'Every loading state. The scene goes on from where the splash was; a spinner is for busy buttons only.',
  order: 350,
  Content: Loaders,
}
