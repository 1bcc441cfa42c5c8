/*
 * Draws one preset as a card with a menu, feature icons and shortcuts for editing and launching.
 * The actions object steers it all: a handler that is present makes its control appear and is
 * called with the preset, and what it returns is ignored. The action names come from the menu
 * table, which therefore fixes both the order on screen and the keys that callers may pass. The
 * card keeps no state of its own.
 */
import { EllipsisVertical, Play, Star } from 'lucide-react'
import { Fragment } from 'react'
import type { RoomPreset } from '@protocol/presets/roomPreset'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CATEGORY_LOOKS, FEATURE_LOOKS, layoutLookOf } from './presetLabels'
import { presetCardFeatures } from './presetRules'

/**
 * Each inner list is a group, and a separator is drawn between groups. The const assertion keeps
 * the names as literals, which ActionName is derived from; without it they would widen to string
 * and any key would be accepted.
 */
const MENU = [
  [['launch', text('Launch room')]],
  [
    ['edit', text('Edit')],
    ['duplicate', text('Duplicate')],
    ['export', text('Export')],
    ['setDefault', text('Set as default')],
  ],
  [
    ['variations', text('AI variations')],
    ['suggestions', text('AI suggestions')],
  ],
  [['delete', text('Delete')]],
] as const

/**
 * Reads as any group, any entry, first element, giving 'launch' | 'edit' and so on. A new entry in
 * MENU thus extends PresetActions without further changes.
 */
type ActionName = (typeof MENU)[number][number][0]

/** What can be done with a preset. An action that is missing is not offered. */
export type PresetActions = Partial<Record<ActionName, (preset: RoomPreset) => unknown>>

interface CardProps {
  preset: RoomPreset
  actions: PresetActions
}

function PresetMenu({ preset, actions }: CardProps) {
  const t = useTranslation()
  // A preset that is already the default doesn't offer to become it, even if the handler is there.
  const isOffered = (name: ActionName) => actions[name] && !(name === 'setDefault' && preset.is_default)
  // Groups left empty are dropped before rendering, so the index below counts visible groups only.
  // With just edit and delete on offer, two groups remain with one separator between them, and
  // none stands at the top.
  const groups = MENU.map((group) => [...group].filter(([name]) => isOffered(name))).filter(
    (group) => group.length > 0,
  )
  // On wider screens with a precise pointer the button is transparent until the card is hovered,
  // something in it has focus, or the menu is open. Elsewhere, as on touch screens, it stays
  // visible, since there is no hover to reveal it.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Preset actions for {name}', { name: preset.name })}
          className="-my-2 -mr-2 ml-auto group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100 sm:pointer-fine:opacity-0"
        >
          <EllipsisVertical aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {groups.map((group, index) => (
          <Fragment key={group[0]?.[0]}>
            {index > 0 && <DropdownMenuSeparator />}
            {group.map(([name, label]) => (
              <DropdownMenuItem
                key={name}
                variant={name === 'delete' ? 'destructive' : undefined}
                onSelect={() => void actions[name]?.(preset)}
              >
                {t(label)}
              </DropdownMenuItem>
            ))}
          </Fragment>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function FeatureSigns({ preset }: Pick<CardProps, 'preset'>) {
  const t = useTranslation()
  const features = presetCardFeatures(preset)
  if (features.length === 0) return <span className="text-xs text-muted-foreground">{t('No features')}</span>
  // Returns the signs without a wrapper, so they become direct items of the card's wrapping flex
  // row. The icon is hidden from screen readers, and the sr-only text gives them the label
  // instead.
  return features.map((feature) => {
    const { icon: Icon, label } = FEATURE_LOOKS[feature]
    return (
      <span
        key={feature}
        title={t(label)}
        className="grid size-7 shrink-0 place-items-center rounded-md bg-muted text-muted-foreground"
      >
        <Icon aria-hidden className="size-3.5" />
        <span className="sr-only">{t(label)}</span>
      </span>
    )
  })
}

/** One preset of the grid, with its actions. */
export function RoomPresetCard({ preset, actions }: CardProps) {
  const t = useTranslation()
  // Needs an entry for each category: destructuring a missing one would throw and the card
  // wouldn't render.
  const { icon: Icon, label, band } = CATEGORY_LOOKS[preset.category]
  // A preset without a count is treated as 0 and shows no launch text. A count of 1 reads
  // "Launched once", and 5 reads "Launched 5 times".
  const { launchCount: count = 0 } = preset
  // Edit and Launch repeat two menu items as buttons and depend on the same handlers, so leaving
  // one out of actions removes it from both places.
  return (
    <article
      aria-label={preset.name}
      className="group relative flex flex-col gap-3 overflow-hidden rounded-xl border bg-card p-4 pt-5 motion-safe:animate-rise"
    >
      <div aria-hidden className={cn('absolute inset-x-0 top-0 h-1', band)} />
      <div className="flex items-center gap-2">
        {preset.is_default && (
          <Star role="img" aria-label={t('Default')} className="size-4 shrink-0 fill-warning text-warning" />
        )}
        <h3 className="truncate font-semibold" title={preset.name}>
          {preset.name}
        </h3>
        <PresetMenu preset={preset} actions={actions} />
      </div>
      <p className="line-clamp-2 text-sm text-muted-foreground wrap-anywhere">{preset.description}</p>
      <p className="mt-auto flex flex-wrap items-center gap-1.5 text-xs text-muted-foreground">
        <Icon aria-hidden className="size-3.5" />
        {t(label)} · {t(layoutLookOf(preset.layout).label)}
        {count > 0 && (
          <span className="ml-auto tabular-nums">
            {count === 1 ? t('Launched once') : t('Launched {count} times', { count })}
          </span>
        )}
      </p>
      <div className="flex flex-wrap items-center gap-1.5 border-t pt-3">
        <FeatureSigns preset={preset} />
        <span className="grow" />
        {actions.edit && (
          <Button variant="ghost" size="sm" onClick={() => void actions.edit?.(preset)}>
            {t('Edit')}
          </Button>
        )}
        {actions.launch && (
          <Button variant="outline" size="sm" onClick={() => void actions.launch?.(preset)}>
            <Play aria-hidden className="size-3.5" />
            {t('Launch')}
          </Button>
        )}
      </div>
    </article>
  )
}
