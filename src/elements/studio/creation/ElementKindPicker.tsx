/*
 * Lists the catalog's kinds as buttons under the heading of their group and reports the one
 * clicked. What may be offered is decided by the caller through isOffered, so this component holds
 * no rules or state of its own.
 */
import { useId } from 'react'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { WENDRO_GROUP_INFO, WENDRO_GROUPED_CATALOG } from '@/lib/elements/wendroCatalog'
import { useTranslation } from '@/lib/language/translate'
import { ElementKindTile } from '../ElementKindTile'

/** The kinds of elements by what they are for, to start a new one by hand. */
export function ElementKindPicker({
  isOffered,
  onPick,
}: {
  isOffered: (kind: ElementKind) => boolean
  onPick: (kind: ElementKind) => void
}) {
  const t = useTranslation()
  // Prefixes the ids that link each button to its description, so two pickers on one page don't
  // clash. The link is needed because aria-label replaces the button's text as its name, and the
  // description is hidden on small screens.
  const id = useId()
  const groups = WENDRO_GROUPED_CATALOG.map(({ group, items }) => ({
    group,
    items: items.filter(({ type }) => isOffered(type)),
  }))
  // Groups are dropped after their items are filtered: if isOffered rejects both kinds of a group
  // of two, its heading goes too.
  return groups
    .filter(({ items }) => items.length > 0)
    .map(({ group, items }) => (
      <section key={group} aria-label={t(group)}>
        <h3 className="mb-2 text-sm font-semibold">
          {t(group)}
          <span className="ml-2 text-xs font-normal text-muted-foreground">
            {t(WENDRO_GROUP_INFO[group].blurb)}
          </span>
        </h3>
        <div className="grid grid-cols-2 gap-2 md:grid-cols-3">
          {items.map(({ type, label, description }) => (
            <button
              key={type}
              type="button"
              aria-label={t(label)}
              aria-describedby={`${id}-${type}`}
              onClick={() => onPick(type)}
              className="group focus-ring flex min-w-0 items-center gap-3 rounded-xl border bg-field p-2.5 text-left transition-colors hover:border-highlight/60 hover:bg-accent/60"
            >
              <ElementKindTile kind={type} className="size-9" />
              <span className="min-w-0">
                <span className="block text-sm font-medium">{t(label)}</span>
                <span id={`${id}-${type}`} className="block text-xs text-muted-foreground max-sm:hidden">
                  {t(description)}
                </span>
              </span>
            </button>
          ))}
        </div>
      </section>
    ))
}
