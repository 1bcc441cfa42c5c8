/*
 * Draws one library file either as a square cell or as a list row. Both take the same props, so
 * the dialog can swap one for the other, and both put a button that chooses the file beside a
 * separate delete button. They keep no state and only report the click with the asset; choosing
 * and deleting are done by the caller.
 */
import { FileText, Film, ImageIcon, Music, Trash2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { getElementKindStyle } from '@/lib/elements/elementKindColors'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatAssetSize, type Asset } from './assets'

/**
 * Needs an icon for every asset kind, since `KindTile` looks it up without a fallback.
 */
const KIND_ICONS = { image: ImageIcon, video: Film, audio: Music, document: FileText }

interface AssetItemProps {
  asset: Asset
  onChoose: (asset: Asset) => void
  onDelete: (asset: Asset) => void
}

/**
 * The caller's class sets the size of the tile, and the icon fills half of it: `size-14` gives an
 * icon of 7 units.
 */
function KindTile({ asset: { kind }, className }: { asset: Asset; className: string }) {
  const Icon = KIND_ICONS[kind]
  // Documents borrow the colours of the `presentation` element; the other kinds are looked up
  // under their own name.
  const { color, background } = getElementKindStyle(kind === 'document' ? 'presentation' : kind)
  return (
    <span
      className={cn('grid shrink-0 place-items-center rounded-xl', className)}
      style={{ color, background }}
    >
      <Icon aria-hidden className="size-1/2" />
    </span>
  )
}

function DeleteButton({
  asset,
  onDelete,
  className,
}: Omit<AssetItemProps, 'onChoose'> & { className: string }) {
  const t = useTranslation()
  // Files that may not be deleted get no button at all, not a disabled one.
  if (!asset.isDeletable) return null
  // Hidden by opacity and not removed, so the keyboard can still reach it, and focus inside the
  // item reveals it. Touch screens have no hover, so there it stays visible. It needs a parent
  // with `group` and `relative`, as both items below have.
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={t('Delete {name}', { name: asset.name || t('Untitled') })}
      className={cn(
        'absolute opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 hover:text-destructive pointer-coarse:opacity-100',
        className,
      )}
      onClick={() => onDelete(asset)}
    >
      <Trash2 aria-hidden />
    </Button>
  )
}

/** A file as a square of the grid. */
export function AssetCell({ asset, onChoose, onDelete }: AssetItemProps) {
  const t = useTranslation()
  const name = asset.name || t('Untitled')
  // The delete button is a sibling of the choosing button and not inside it: nested buttons are
  // invalid HTML, and a click on delete would bubble up and choose the file too. Images fill the
  // preview area, while other kinds show their tile.
  return (
    <li className="group relative">
      <button
        type="button"
        title={name}
        onClick={() => onChoose(asset)}
        className="focus-ring flex aspect-square w-full flex-col overflow-hidden rounded-xl border bg-card text-left transition-colors hover:border-highlight/70"
      >
        <span className="relative flex w-full flex-1 flex-col items-center justify-center gap-1.5 bg-muted/50">
          {asset.kind === 'image' ? (
            <img
              src={asset.url}
              alt={asset.name}
              loading="lazy"
              className="absolute inset-0 size-full object-cover"
            />
          ) : (
            <KindTile asset={asset} className="size-14" />
          )}
          {asset.kind === 'document' && (
            <span className="text-[10px] font-semibold text-muted-foreground">PDF</span>
          )}
        </span>
        <span className="w-full px-3 py-2">
          <span className="block truncate text-sm font-medium">{name}</span>
          <span className="block text-xs text-muted-foreground tabular-nums">
            {formatAssetSize(asset.sizeBytes)}
          </span>
        </span>
      </button>
      <DeleteButton asset={asset} onDelete={onDelete} className="top-1.5 right-1.5 bg-popover/90" />
    </li>
  )
}

/** A file as a row of the list. */
export function AssetRow({ asset, onChoose, onDelete }: AssetItemProps) {
  const t = useTranslation()
  const name = asset.name || t('Untitled')
  // The wide right padding keeps a long name and the size clear of the delete button, which is
  // laid over the end of the row.
  return (
    <li className="group relative">
      <button
        type="button"
        title={name}
        onClick={() => onChoose(asset)}
        className="focus-ring flex w-full items-center gap-3 rounded-lg py-2 pr-14 pl-2 text-left transition-colors hover:bg-accent"
      >
        <KindTile asset={asset} className="size-9 rounded-lg" />
        <span className="min-w-0 flex-1 truncate text-sm font-medium">{name}</span>
        <span className="text-xs text-muted-foreground tabular-nums">{formatAssetSize(asset.sizeBytes)}</span>
      </button>
      <DeleteButton asset={asset} onDelete={onDelete} className="top-1/2 right-1 -translate-y-1/2" />
    </li>
  )
}
