/*
 * Provides the small buttons around the request box: single-choice chips for categories and kinds,
 * and a list of sample requests. The current choice comes in as a prop and a press only reports
 * the next value, so nothing changes until the owner passes a new one back.
 */
import { CornerDownRight } from 'lucide-react'
import type { ComponentProps, CSSProperties } from 'react'
import type { ElementKind } from '@/lib/elements/elementKinds'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { useTranslation } from '@/lib/language/translate'
import { getWendroTypeEntry } from '../catalog/wendroTypeCatalog'
import { WENDRO_CATEGORIES, WENDRO_INTENTS } from '../catalog/wendroTypes'

/** A small round choice; with `aria-pressed` it takes its color. */
export function Chip({ color, ...props }: ComponentProps<'button'> & { color?: string }) {
  // The cast is needed because `CSSProperties` has no custom properties. Without a color React
  // leaves `--chip` unset.
  const style = { '--chip': color } as CSSProperties
  // `props` come last, so a caller's `className` or `style` replaces the one given here instead of
  // adding to it; a `style` would also drop the chip's color.
  return <button type="button" className="wendro-chip focus-ring" style={style} {...props} />
}

/** The four categories. A second press leaves the choice to Wendro again. */
export function CategoryChips({
  tone,
  onChange,
}: {
  tone: WendroIntent | null
  onChange: (tone: WendroIntent | null) => void
}) {
  const t = useTranslation()
  return (
    <fieldset aria-label={t('Category')} className="flex min-w-0 flex-wrap gap-1.5">
      {WENDRO_INTENTS.map((intent) => {
        const { label, emoji, color, description } = WENDRO_CATEGORIES[intent]
        // With "show" chosen, pressing "show" reports null and pressing "announce" reports
        // "announce". As `tone` is a single value, at most one chip is pressed.
        return (
          <Chip
            key={intent}
            color={color}
            title={t(description)}
            aria-pressed={intent === tone}
            onClick={() => onChange(intent === tone ? null : intent)}
          >
            <span aria-hidden className="max-sm:hidden">
              {emoji}
            </span>
            {t(label)}
          </Chip>
        )
      })}
    </fieldset>
  )
}

/** The kinds of one category, for a host who knows which it is to be. */
export function KindChips({
  kinds,
  chosen,
  onChange,
}: {
  kinds: readonly ElementKind[]
  chosen: ElementKind | null
  onChange: (kind: ElementKind | null) => void
}) {
  const t = useTranslation()
  // A kind without a catalog entry becomes an empty array, which `flatMap` drops: three kinds with
  // one unknown give two chips.
  const entries = kinds.flatMap((kind) => getWendroTypeEntry(kind) ?? [])
  // Narrow screens show the short label, but `aria-label` keeps the full one, so the accessible
  // name doesn't depend on the width. Pressing the chosen kind reports null.
  return (
    <fieldset aria-label={t('Type')} className="flex min-w-0 flex-wrap gap-1.5">
      {entries.map(({ type, label, shortLabel, color, description }) => (
        <Chip
          key={type}
          color={color}
          title={t(description)}
          aria-label={t(label)}
          aria-pressed={type === chosen}
          onClick={() => onChange(type === chosen ? null : type)}
        >
          <span className="max-sm:hidden">{t(label)}</span>
          <span className="sm:hidden">{t(shortLabel)}</span>
        </Chip>
      ))}
    </fieldset>
  )
}

/** Sample requests; a press puts one into the box. */
export function Examples({
  examples,
  onPick,
}: {
  examples: readonly string[]
  onPick: (words: string) => void
}) {
  const t = useTranslation()
  // The untranslated example serves as the key, so a list must not contain the same one twice. A
  // press hands over the translated words in full, even where the button cuts them off.
  return (
    <ul aria-label={t('Examples')} className="-mx-1.5 flex flex-wrap gap-x-2">
      {examples.map((example) => (
        <li key={example} className="min-w-0">
          <button
            type="button"
            className="focus-ring flex min-h-7 max-w-full items-center gap-1.5 rounded-md px-1.5 text-xs text-muted-foreground transition-colors hover:text-foreground pointer-coarse:min-h-11"
            onClick={() => onPick(t(example))}
          >
            <CornerDownRight aria-hidden className="size-3 shrink-0" />
            <span className="truncate">{t(example)}</span>
          </button>
        </li>
      ))}
    </ul>
  )
}
