/*
 * Holds the pieces that the library's cards and rows are put together from: badges, title, star,
 * preview button and menu. They keep no state; the buttons hand their element to one of the
 * ElementHandlers, and a changed element comes back through the props. Shared copies are treated
 * apart in two places: the opening label says Preview, and the menu offers them fewer entries.
 */
import { Copy, CopyPlus, Ellipsis, Eye, FolderInput, Pencil, Star, Trash2 } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ELEMENT_TONES, getElementKindMeta, type ElementTone } from '../../records/common/kindCatalog'
import type { ElementViewItem } from '../state/viewItems'
import './items.css'

/** What can be done to an element from its card or row. */
export type ElementHandlers = Record<
  | 'onPreview'
  | 'onEdit'
  | 'onRemix'
  | 'onDuplicate'
  | 'onCopyToFolder'
  | 'onMove'
  | 'onDelete'
  | 'onToggleFav',
  (el: ElementViewItem) => void
>

export interface ItemProps {
  el: ElementViewItem
  handlers: ElementHandlers
}

/** The name of the button that opens an element. */
export const openingLabel = (t: Translate, { name, isSharedCopy }: ElementViewItem): string =>
  isSharedCopy ? t('Preview {name}', { name }) : t('Edit {name}', { name })

/**
 * Color alone carries the meaning here, so text must stand beside it, as in ToneBadge.
 */
export const ToneDot = ({ tone }: { tone: ElementTone }) => (
  <span
    className="size-1.5 shrink-0 rounded-full ring-1 ring-foreground/20"
    style={{ backgroundColor: ELEMENT_TONES[tone].color }}
  />
)

/**
 * The icon is hidden from screen readers, which get the translated label alone.
 */
export function ToneBadge({ tone }: { tone: ElementTone }) {
  const t = useTranslation()
  return (
    <Badge variant="outline">
      <ToneDot tone={tone} />
      <span aria-hidden className="text-[10px]">
        {ELEMENT_TONES[tone].icon}
      </span>
      {t(ELEMENT_TONES[tone].label)}
    </Badge>
  )
}

export function KindLabel({ type, className }: { type: string; className?: string }) {
  const t = useTranslation()
  // The span is made a block because truncation has no effect on inline elements.
  return (
    <span
      className={cn(
        'block truncate text-[11px] font-medium tracking-wide text-muted-foreground uppercase',
        className,
      )}
    >
      {t(getElementKindMeta(type).label)}
    </span>
  )
}

/** An element's name, with a contract's state and the request that it was drafted from. */
export function ItemTitle({ el: { type, name, prompt, raw } }: { el: ElementViewItem }) {
  const t = useTranslation()
  // False for other kinds, so a status in their data is not shown. For a contract, pending and
  // signed both read as Pending Signature, completed as Fully Executed, and another value adds no
  // line.
  const status = type === 'contract' && raw.data?.status
  // Each child is a line of its own and is cut when too long; the title attribute keeps the full
  // name within reach.
  return (
    <span className="block min-w-0 text-xs *:block *:truncate">
      <span title={name} className="text-sm font-semibold">
        {name || t('Untitled element')}
      </span>
      {status === 'completed' && <span className="text-success">{t('Fully Executed')}</span>}
      {(status === 'pending' || status === 'signed') && (
        <span className="text-warning">{t('Pending Signature')}</span>
      )}
      {prompt && <span className="font-mono text-muted-foreground">{`› “${prompt}”`}</span>}
    </span>
  )
}

export function FavoriteButton({
  el,
  onToggle,
}: {
  el: ElementViewItem
  /**
   * Without it the star still shows its state but is disabled.
   */
  onToggle?: (el: ElementViewItem) => void
}) {
  const t = useTranslation()
  // The label stays the same in both states; aria-pressed tells them apart, and the class that
  // colors the star hangs on that attribute too.
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={t('Toggle favorite for {name}', { name: el.name })}
      aria-pressed={el.fav}
      disabled={!onToggle}
      className="size-8 text-muted-foreground aria-pressed:text-warning"
      onClick={() => onToggle?.(el)}
    >
      <Star aria-hidden className={cn(el.fav && 'fill-current')} />
    </Button>
  )
}

export function PreviewButton({ el, handlers, className }: ItemProps & { className?: string }) {
  const t = useTranslation()
  return (
    <Button
      size="sm"
      className={cn('element-accent-button text-white hover:brightness-115', className)}
      onClick={() => handlers.onPreview(el)}
    >
      <Eye aria-hidden />
      {t('Preview')}
    </Button>
  )
}

export function ElementActionsMenu({ el, handlers }: ItemProps) {
  const t = useTranslation()
  // The inner entries stay tuples through as const, so that icon, label and handler have their own
  // types when the loop below takes them apart.
  const ofOwnElements = [
    [Pencil, t('Edit'), handlers.onEdit],
    [Copy, t('Copy to folder...'), handlers.onCopyToFolder],
    [CopyPlus, t('Duplicate here'), handlers.onDuplicate],
  ] as const
  // An own element gets Edit, Copy, Duplicate and Move in that order; a shared copy gets Move
  // alone, besides Delete below. Labels serve as keys, so two entries must not translate to the
  // same words.
  const entries = [
    ...(el.isSharedCopy ? [] : ofOwnElements),
    [FolderInput, t('Move to folder...'), handlers.onMove] as const,
  ]
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Open element actions for {name}', { name: el.name })}
          className="size-8 text-muted-foreground"
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="min-w-48">
        {entries.map(([Icon, label, act]) => (
          <DropdownMenuItem key={label} onSelect={() => act(el)}>
            <Icon aria-hidden />
            {label}
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onSelect={() => handlers.onDelete(el)}>
          <Trash2 aria-hidden />
          {t('Delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
