/*
 * Supplies the visual building blocks from which the preset editor is put together. They keep no
 * choices of their own: what is selected comes in as props and a click goes out through a
 * callback, so the owner of the draft decides what is shown next. Categories and permissions are
 * looked up by key in the label tables and translated while rendering, whereas sections and
 * switches expect finished texts. Layout miniatures are drawn from a table of tiles on a small
 * frame, which is scaled to the size of the SVG.
 */
import { Check, Info, type LucideIcon } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import {
  PERMISSION_LEVELS,
  permissionLevelOf,
  PRESET_PERMISSIONS,
  type PermissionLevel,
  type PresetCategory,
  type PresetPermission,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import { Switch } from '@/components/ui/Switch'
import { Tooltip, TooltipContent, TooltipTrigger } from '@/components/ui/Tooltip'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CATEGORY_LOOKS, LEVEL_LABELS, PERMISSION_LOOKS, type ThumbnailType } from '../presetLabels'

/** A button that stands for one choice among several; `aria-pressed` highlights it. */
export const CHOICE_CLASSES =
  'focus-ring rounded-xl border transition-colors hover:bg-accent aria-pressed:border-primary aria-pressed:bg-primary/15'

/**
 * Each card starts its entrance this much after the one before it: index 0 at 0 ms, index 3 at 120
 * ms.
 */
const CARD_STAGGER_MS = 40

/** One category of the editor's first step. */
export function PresetCategoryCard({
  category,
  index,
  selected,
  onChoose,
}: {
  category: PresetCategory
  /**
   * Place in the list, counted from 0; it affects nothing but the delay of the animation.
   */
  index: number
  selected: boolean
  onChoose: () => void
}) {
  const t = useTranslation()
  // The icon is renamed with a capital because JSX takes a lowercase tag for an HTML element.
  const { emoji, icon: Icon, label, blurb } = CATEGORY_LOOKS[category]
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onChoose}
      style={{ animationDelay: `${index * CARD_STAGGER_MS}ms` }}
      className={cn(CHOICE_CLASSES, 'flex items-start gap-3 p-3 text-left motion-safe:animate-rise')}
    >
      <span aria-hidden className="grid size-10 shrink-0 place-items-center rounded-lg bg-muted text-xl">
        {emoji}
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-center justify-between gap-2 text-sm font-semibold">
          {t(label)}
          <Icon aria-hidden className="size-3.5 text-muted-foreground" />
        </span>
        <span className="block text-xs text-muted-foreground">{t(blurb)}</span>
      </span>
    </button>
  )
}

interface SectionProps {
  /**
   * Becomes the DOM id of the section, so it has to be unique on the page.
   */
  id: string
  icon: LucideIcon
  /**
   * Expected in the user's language, as is `blurb`; the section prints both unchanged.
   */
  title: string
  blurb?: string
  children: ReactNode
}

/** A titled block of the editor. */
export function PresetEditorSection({ id, icon: Icon, title, blurb, children }: SectionProps) {
  return (
    <section id={id} className="flex flex-col gap-3 border-t pt-5">
      <header className="flex items-start gap-2">
        <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
        <div className="min-w-0 flex-1">
          <h3 className="text-sm font-semibold">{title}</h3>
          {blurb && <p className="text-xs text-muted-foreground">{blurb}</p>}
        </div>
      </header>
      {children}
    </section>
  )
}

interface ToggleProps {
  label: string
  blurb?: string
  icon?: LucideIcon
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  /**
   * Swaps the primary highlight for the warning colors. It shows only while the switch is on.
   */
  accent?: 'amber'
}

/** A row with a switch, highlighted while it is on. */
export function PresetFeatureToggle({
  label,
  blurb,
  icon: Icon,
  checked,
  onCheckedChange,
  accent,
}: ToggleProps) {
  // Ties the label to its own switch. A generated id keeps several rows on one page from clashing,
  // and a click on the label's text reaches the right switch.
  const id = useId()
  const highlight = accent ? 'border-warning/40 bg-warning/10' : 'border-primary/50 bg-primary/12'
  return (
    <label
      htmlFor={id}
      className={cn(
        'flex min-h-11 cursor-pointer items-center gap-2.5 rounded-lg border px-3 py-2 text-sm transition-colors',
        checked && highlight,
      )}
    >
      {Icon && <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
      <span className="min-w-0 flex-1">
        {label}
        {blurb && <span className="block text-xs text-muted-foreground">{blurb}</span>}
      </span>
      <Switch id={id} checked={checked} onCheckedChange={onCheckedChange} />
    </label>
  )
}

function PermissionName({ setting }: { setting: PresetPermission }) {
  const t = useTranslation()
  const { icon: Icon, label, blurb } = PERMISSION_LOOKS[setting]
  // The blurb is both the tooltip and the button's `aria-label`, so a screen reader gets it
  // without the tooltip being opened. The explicit button type keeps a click on it from submitting
  // the surrounding form.
  return (
    <span className="flex items-center gap-2">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground max-sm:hidden" />
      {t(label)}
      <Tooltip delayDuration={200}>
        <TooltipTrigger
          type="button"
          aria-label={t(blurb)}
          className="focus-ring rounded-full text-muted-foreground"
        >
          <Info aria-hidden className="size-3.5" />
        </TooltipTrigger>
        <TooltipContent>{t(blurb)}</TooltipContent>
      </Tooltip>
    </span>
  )
}

/** Who may do what: a row for each setting, a column for each level. */
export function PresetPermissionGrid({
  value,
  onChange,
}: {
  value: RoomPreset['permissions']
  /**
   * Called with one setting and its new level. Pressing the level that is already chosen reports
   * it again; a row cannot be cleared.
   */
  onChange: (setting: PresetPermission, level: PermissionLevel) => void
}) {
  const t = useTranslation()
  // The fixed table layout gives the names 36% of the width and splits the rest evenly, about 21%
  // for each of three levels, so long labels do not shift the columns. Each cell's button names
  // both row and column, as in "Unmute: Host only", because its only visible content is a check
  // mark.
  return (
    <table className="w-full table-fixed text-sm">
      <thead>
        <tr className="text-xs text-muted-foreground">
          <th scope="col" className="w-[36%]">
            <span className="sr-only">{t('Permissions')}</span>
          </th>
          {PERMISSION_LEVELS.map((level) => (
            <th key={level} scope="col" className="pb-1 font-medium">
              {t(LEVEL_LABELS[level])}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {PRESET_PERMISSIONS.map((setting) => (
          <tr key={setting}>
            <th scope="row" className="text-left font-normal">
              <PermissionName setting={setting} />
            </th>
            {PERMISSION_LEVELS.map((level) => {
              // The stored value is first mapped to a level and then compared with the column, so
              // the mark goes to the level that `permissionLevelOf` yields, not to the raw value.
              const isChosen = permissionLevelOf(value[setting]) === level
              return (
                <td key={level} className="p-0.5">
                  <button
                    type="button"
                    aria-label={`${t(PERMISSION_LOOKS[setting].label)}: ${t(LEVEL_LABELS[level])}`}
                    aria-pressed={isChosen}
                    onClick={() => onChange(setting, level)}
                    className={cn(
                      CHOICE_CLASSES,
                      'grid h-9 w-full place-items-center rounded-lg pointer-coarse:h-11',
                    )}
                  >
                    {isChosen && <Check aria-hidden className="size-4" />}
                  </button>
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/** Left, top, width and height on a frame of 12 × 12. */
type Tile = readonly [number, number, number, number]

/**
 * Lays `count` equal tiles side by side over the full width of 12. `rowOf(4, 8, 4)` gives tiles
 * that start at 0, 3, 6 and 9, each 3 wide, and reach from 8 down to 12.
 */
const rowOf = (count: number, top: number, height: number) =>
  Array.from({ length: count }, (_, index): Tile => [(index * 12) / count, top, 12 / count, height])

/**
 * Tiles are drawn in this order, so later ones lie on top. In `pip` the small tile, from 7.5 to
 * 11.5 across and 7.4 to 11.4 down, covers part of the full one; as the fill is translucent, the
 * overlap stands out. The type demands an entry for each kind of thumbnail.
 */
const TILES: Readonly<Record<ThumbnailType, readonly Tile[]>> = {
  grid: [...rowOf(3, 0, 6), ...rowOf(3, 6, 6)],
  speaker: [[2, 0, 8, 8], ...rowOf(4, 8, 4)],
  focus: [[0, 0, 12, 12]],
  sidebar: [
    [0, 0, 8, 12],
    [8, 0, 4, 4],
    [8, 4, 4, 4],
    [8, 8, 4, 4],
  ],
  split: [[0, 0, 12, 9], ...rowOf(4, 9, 3)],
  pip: [
    [0, 0, 12, 12],
    [7.5, 7.4, 4, 4],
  ],
}

/** A miniature of a stage layout. */
export function PresetLayoutThumbnail({
  type,
  selected = false,
}: {
  type: ThumbnailType
  selected?: boolean
}) {
  // One unit of the frame is 8 wide and 5 high here, which stretches 12 × 12 to 96 × 60. Each tile
  // is pulled in by 1 on every side, leaving a gap of 2 between neighbours: `[0, 0, 4, 6]` becomes
  // a rectangle at 1, 1 of 30 × 28. Left and top form the React key, so two tiles of one layout
  // must not start at the same corner.
  return (
    <svg
      aria-hidden
      viewBox="0 0 96 60"
      className={cn('w-full', selected ? 'fill-foreground/55' : 'fill-foreground/18')}
    >
      {TILES[type].map(([left, top, width, height]) => (
        <rect
          key={`${left} ${top}`}
          x={left * 8 + 1}
          y={top * 5 + 1}
          width={width * 8 - 2}
          height={height * 5 - 2}
          rx={3}
        />
      ))}
    </svg>
  )
}
