/*
 * Offers the view settings of the library tab in a popover, and exports the segmented control so
 * that one setting can also stand on its own. The tables at the top use the field names of the
 * settings record, so a press turns straight into a patch of that field. No setting is copied into
 * local state: the pressed and checked looks follow the live record.
 */
import { SlidersHorizontal } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import type { LiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import type { ElementsTabTweaks } from '../state/tabTweaks'

/**
 * The outer keys are fields of the settings record, and the inner keys are written to it as they
 * stand, so both must match what the record accepts. Their order is the order of the segments. A
 * press on Table patches { layout: 'list' }.
 */
const CHOICES = {
  layout: { canvas: text('Cards'), list: text('Table') },
  cardStyle: { preview: text('Preview'), dense: text('Dense') },
  accent: { purple: text('Purple'), sunset: text('Sunset'), ocean: text('Ocean'), lime: text('Lime') },
}

/**
 * The const assertion keeps the field names literal. Without it, values[field] in the panel would
 * be indexed with a plain string.
 */
const TOGGLES = [
  ['sidebar', text('Folder rail')],
  ['showRecent', text('Recent')],
  ['showTerminal', text('Terminal')],
] as const

interface TweakProps {
  /**
   * The toolbar and the popover pass the same record, so the layout control outside the panel and
   * the one inside it show the same value.
   */
  tweaks: LiveRecord<ElementsTabTweaks>
}

/** The values of one view setting, as equal segments. */
export function TweakChoice({
  tweaks,
  field,
  label,
}: TweakProps & { field: keyof typeof CHOICES; label: string }) {
  const t = useTranslation()
  const chosen = useLive(tweaks, (all) => all[field])
  return (
    <div
      role="group"
      aria-label={label}
      title={label}
      className="grid auto-cols-fr grid-flow-col rounded-[10px] bg-foreground/6 p-1"
    >
      {Object.entries(CHOICES[field]).map(([value, words]) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === chosen}
          className="focus-ring h-7 min-w-13 rounded-md px-1.5 text-xs font-medium text-muted-foreground transition-colors hover:text-foreground aria-pressed:bg-background aria-pressed:text-foreground aria-pressed:shadow-sm pointer-coarse:h-9 dark:aria-pressed:bg-accent"
          onClick={() => tweaks.patch({ [field]: value })}
        >
          {t(words)}
        </button>
      ))}
    </div>
  )
}

const SettingsGroup = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <div>
    <p className="mb-1.5 text-[11px] font-medium tracking-wide text-muted-foreground uppercase">{caption}</p>
    {children}
  </div>
)

/** The button that opens the view settings, with their panel. */
export function ElementsViewSettingsPanel({ tweaks }: TweakProps) {
  const t = useTranslation()
  const values = useLive(tweaks)
  // These labels are translated already, because TweakChoice and SettingsGroup draw a label as
  // they get it. The labels in TOGGLES are translated where they are drawn.
  const groups = [
    ['layout', t('Layout')],
    ['cardStyle', t('Cards')],
    ['accent', t('Accent')],
  ] as const
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline" size="icon" aria-label={t('View settings')}>
          <SlidersHorizontal aria-hidden />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" className="flex w-64 flex-col gap-3 p-3">
        {groups.map(([field, label]) => (
          <SettingsGroup key={field} caption={label}>
            <TweakChoice {...{ tweaks, field, label }} />
          </SettingsGroup>
        ))}
        {TOGGLES.map(([field, label]) => (
          <label key={field} className="flex items-center justify-between text-sm">
            {t(label)}
            <Switch checked={values[field]} onCheckedChange={(isOn) => tweaks.patch({ [field]: isOn })} />
          </label>
        ))}
      </PopoverContent>
    </Popover>
  )
}
