/*
 * Draws the elements as a table of grid rows under a header with a select-all box. The table keeps
 * no selection or order of its own: ticking a box reports a whole new set of ids through onSelect,
 * and a drop in SortableRows goes out through onReorder, so both show only once the caller passes
 * new props. Header and rows share one grid template, which drops from five columns to three in a
 * narrow container.
 */
import { Wand2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ElementKindTile } from '../../studio/ElementKindTile'
import type { ElementViewItem } from '../state/viewItems'
import {
  ElementActionsMenu,
  FavoriteButton,
  ItemTitle,
  KindLabel,
  openingLabel,
  PreviewButton,
  type ElementHandlers,
  type ItemProps,
} from './itemParts'
import { DragHandle, SortableRows, type DragHandleProps } from './SortableRows'

/**
 * Five cells go into the wide template: checkbox, name, type, age, actions. In a narrow container
 * type and age are hidden, which leaves three cells for the three columns; a cell added to the
 * rows needs a change here and in the header.
 */
const ROW =
  'grid grid-cols-[2rem_minmax(0,1fr)_auto] items-center pr-2 pl-4 @3xl:grid-cols-[36px_minmax(0,1fr)_140px_88px_224px]'
/**
 * Must use the same breakpoint as ROW, or hidden cells and columns no longer match.
 */
const WIDE_ONLY = '@max-3xl:hidden'

interface RowProps extends ItemProps {
  isSelected: boolean
  onToggleSelected: () => void
  handle: DragHandleProps
}

function ElementTableRow({ el, handlers, isSelected, onToggleSelected, handle }: RowProps) {
  const t = useTranslation()
  const { name } = el
  // The row's checkbox passes on no value; the table works out the new set from the id. In a
  // container below xl the preview button's text shrinks to size zero, so the icon alone is seen
  // while the text still names the button.
  return (
    <div
      className={cn(
        ROW,
        'min-h-14 border-t transition-colors',
        isSelected ? 'bg-primary/12' : 'hover:bg-accent/40',
      )}
    >
      <Checkbox
        aria-label={t('Select {name}', { name })}
        checked={isSelected}
        onCheckedChange={onToggleSelected}
      />
      <div className="flex items-center gap-1 pr-3">
        <DragHandle handle={handle} label={t('Drag to reorder {name}', { name })} />
        <button
          type="button"
          aria-label={openingLabel(t, el)}
          className="focus-ring flex min-w-0 flex-1 items-center gap-3 rounded-lg py-2 text-left"
          onClick={() => handlers.onEdit(el)}
        >
          <ElementKindTile kind={el.type} />
          <ItemTitle el={el} />
        </button>
      </div>
      <KindLabel type={el.type} className={WIDE_ONLY} />
      <span className={cn(WIDE_ONLY, 'text-xs text-muted-foreground')}>{t(el.age)}</span>
      <div className="flex items-center justify-end gap-1">
        {el.prompt && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Remix {name}', { name })}
            className={cn(WIDE_ONLY, 'size-8 text-muted-foreground')}
            onClick={() => handlers.onRemix(el)}
          >
            <Wand2 aria-hidden />
          </Button>
        )}
        <FavoriteButton el={el} onToggle={handlers.onToggleFav} />
        <PreviewButton
          el={el}
          handlers={handlers}
          className="@max-xl:gap-0 @max-xl:text-[0px] @xl:min-w-28"
        />
        <ElementActionsMenu el={el} handlers={handlers} />
      </div>
    </div>
  )
}

interface TableProps {
  elements: readonly ElementViewItem[]
  handlers: ElementHandlers
  selectedIds: ReadonlySet<string>
  onSelect: (ids: ReadonlySet<string>) => void
  /** Without it the rows cannot be dragged. */
  onReorder?: (elements: ElementViewItem[]) => void
}

/** The elements of the library as rows, to select several and to sort them. */
export function ElementTableView({ elements, handlers, selectedIds, onSelect, onReorder }: TableProps) {
  const t = useTranslation()
  // With rows a, b, c and selectedIds b and z this is [b]. Ticking c then reports b and c, and
  // unticking b reports an empty set; z, which is not shown, is dropped in both cases.
  const selected = elements.map(({ id }) => id).filter((id) => selectedIds.has(id))
  const toggle = (id: string) =>
    onSelect(new Set(selectedIds.has(id) ? selected.filter((other) => other !== id) : [...selected, id]))
  // For the box in the header, nothing selected gives false, also for an empty list; 3 of 3 gives
  // true and 1 of 3 'indeterminate'. Turning it on reports the ids of the rows shown.
  return (
    <div className="@container overflow-clip rounded-xl border bg-card">
      <div className={cn(ROW, 'h-10 text-xs font-medium text-muted-foreground')}>
        <Checkbox
          aria-label={t('Select all visible elements')}
          checked={selected.length > 0 && (selected.length === elements.length || 'indeterminate')}
          onCheckedChange={(isOn) => onSelect(new Set(isOn ? elements.map(({ id }) => id) : []))}
        />
        <span className="pl-6">{t('Element')}</span>
        <span className={WIDE_ONLY}>{t('Type')}</span>
        <span className={WIDE_ONLY}>{t('Updated')}</span>
        <span className="pr-2 text-right">{t('Actions')}</span>
      </div>
      <SortableRows
        id="dashboard-elements-list"
        items={elements}
        keyOf={({ id }) => id}
        onReorder={onReorder}
      >
        {(el, handle) => (
          <ElementTableRow
            {...{ el, handlers, handle }}
            isSelected={selectedIds.has(el.id)}
            onToggleSelected={() => toggle(el.id)}
          />
        )}
      </SortableRows>
    </div>
  )
}
