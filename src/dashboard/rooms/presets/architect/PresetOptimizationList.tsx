/*
 * Lists the suggested optimizations by section as toggle buttons and merges the chosen ones into a
 * single preset. The selection is kept by object identity, so it relies on getting the same
 * suggestion objects from render to render. Applying starts from the existing preset, folds in the
 * changes of each chosen item and hands the result to onApply.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { changePreset } from '@protocol/presets/presetDefaults'
import type { RoomPreset } from '@protocol/presets/roomPreset'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CHOICE_CLASSES } from '../editor/editorPieces'
import type { Optimization } from './askArchitect'

interface PresetOptimizationListProps {
  optimizations: readonly Optimization[]
  existingTemplate: RoomPreset
  isApplying: boolean
  /** Gets the preset with the chosen changes. */
  onApply: (preset: RoomPreset) => void
}

/** The model's suggestions for a preset, to pick from. */
export function PresetOptimizationList({
  optimizations,
  existingTemplate,
  isApplying,
  onApply,
}: PresetOptimizationListProps) {
  const t = useTranslation()
  // `toggle` refilters the full list and flips only the clicked item. With A and C chosen, a click
  // on B gives true for A and C (chosen, not clicked) and for B (clicked, not chosen), so the
  // result is A, B, C; another click on B makes both sides true and drops it.
  const [chosen, setChosen] = useState<readonly Optimization[]>([])
  const count = optimizations.length
  // A Set keeps the order of first appearance: items from sections X, Y, X give the headings X, Y,
  // and the third item moves up under X.
  const sections = [...new Set(optimizations.map(({ section }) => section))]
  // Kept in the list's order: if two suggestions change one setting, the later one wins.
  const toggle = (item: Optimization) =>
    setChosen(optimizations.filter((one) => chosen.includes(one) !== (one === item)))
  // Each step works on the preset returned by the step before, so choosing A and B yields
  // changePreset(changePreset(existing, A), B).
  const apply = () =>
    onApply(chosen.reduce((preset, { changes }) => changePreset(preset, changes), existingTemplate))
  return (
    <div className="flex flex-col gap-4">
      <header className="flex flex-wrap items-baseline justify-between gap-x-4">
        <h3 className="font-semibold">
          {count === 1 ? t('1 Optimization Found') : t('{count} Optimizations Found', { count })}
        </h3>
        <p className="text-xs text-muted-foreground">{t('Click to select, then apply')}</p>
      </header>
      {sections.map((section) => (
        <section key={section} className="flex flex-col gap-2">
          <h4 className="text-xs font-medium text-muted-foreground">{t(section)}</h4>
          {optimizations
            .filter((item) => item.section === section)
            .map((item) => (
              <button
                key={item.title + item.reason}
                type="button"
                aria-pressed={chosen.includes(item)}
                onClick={() => toggle(item)}
                className={cn(CHOICE_CLASSES, 'flex items-start gap-3 p-3 text-left text-sm')}
              >
                <span className="grid size-5 shrink-0 place-items-center rounded-md border border-input">
                  {chosen.includes(item) && <Check aria-hidden className="size-3.5" />}
                </span>
                <span className="min-w-0 font-medium wrap-anywhere">
                  {item.title}
                  <span className="block font-normal text-muted-foreground">{item.reason}</span>
                </span>
              </button>
            ))}
        </section>
      ))}
      {chosen.length > 0 && (
        <Button className="self-end" disabled={isApplying} onClick={apply}>
          {isApplying ? t('Applying...') : t('Apply {count} Selected', { count: chosen.length })}
        </Button>
      )}
    </div>
  )
}
