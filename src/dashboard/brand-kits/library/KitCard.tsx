/*
 * Draws a brand kit either as a card for the grid or as a row for the list, both built from the
 * same name, menu, edit button and color gradient. The kit and the actions come in from outside
 * and are passed down unchanged; a click hands the kit back to the chosen action. An action that
 * is undefined takes its control off the screen, so what the user may do is decided by the actions
 * alone.
 */
import { Ellipsis, Pencil, Star } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { BRAND_KIT_DEFAULTS } from '@/stage/rules/branding/brandKit'
import { ColorDots } from '../ColorDots'
import { brandKitSummaryChips, type ShownKit } from '../kitRecords'
import type { KitActions } from './useKitActions'

/**
 * The inner min() lets a column shrink below 17rem when the container itself is narrower, which
 * keeps a card from overflowing on a small screen. With auto-fill, empty columns keep their place,
 * so a lone card doesn't stretch across the full width.
 */
export const KIT_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(17rem,100%),1fr))] gap-4'

interface KitProps {
  kit: ShownKit
  actions: KitActions
}

/**
 * The colors come as key and value pairs. They are spread over the defaults, so a kit that only
 * has a primary color still gets the default accent and the gradient stays valid.
 */
function gradientOf({ colors }: ShownKit) {
  const { primary, accent } = { ...BRAND_KIT_DEFAULTS.colors, ...Object.fromEntries(colors) }
  return { backgroundImage: `linear-gradient(135deg, ${primary}, ${accent})` }
}

/**
 * This is a hook because it reads the translation, so it has to be called on every render and
 * before any early return. An empty name counts as no name.
 */
const useNameOf = ({ displayName }: ShownKit): string => {
  const t = useTranslation()
  return displayName || t('Unnamed Kit')
}

function Name({ kit }: { kit: ShownKit }) {
  const t = useTranslation()
  // The time is there to tell kits of the same name apart, so it shows only for duplicates, and
  // only if the formatter returned some text.
  const updatedLabel = formatDayTime(kit.updatedAt)
  return (
    <>
      <h3 className="flex items-center gap-1.5 font-semibold">
        {kit.isGlobalDefaultDisplay && (
          <Star
            role="img"
            aria-label={t('Global default brand kit')}
            className="size-4 shrink-0 fill-current text-warning"
          />
        )}
        <span className="truncate">{useNameOf(kit)}</span>
      </h3>
      {kit.isDuplicateName && updatedLabel && (
        <p className="text-xs text-muted-foreground">{t('Updated {updatedLabel}', { updatedLabel })}</p>
      )}
    </>
  )
}

/**
 * Lists what can be done with this kit. hasEdit says whether Edit belongs in the menu.
 */
function Menu({ kit, actions, hasEdit }: KitProps & { hasEdit: boolean }) {
  const t = useTranslation()
  const value = useNameOf(kit)
  const isDefault = kit.isGlobalDefaultDisplay
  // An entry without an act is filtered out at the end. Delete loses its act on the global
  // default, so that status has to be removed before the kit can be deleted from here. The labels
  // double as React keys and must therefore differ from each other.
  const entries = [
    { label: t('Edit'), act: hasEdit ? actions.edit : undefined },
    { label: t('Duplicate'), act: actions.duplicate },
    isDefault
      ? { label: t('Remove as Global Default'), act: actions.removeDefault }
      : { label: t('Set as Global Default'), act: actions.setDefault },
    { label: t('Delete'), act: isDefault ? undefined : actions.remove, variant: 'destructive' as const },
  ].filter(({ act }) => act)
  // Avoids a button that opens an empty menu. This happens, for example, on the row of the default
  // kit when deleting is the only operation given.
  if (entries.length === 0) return null
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('Open brand kit actions for {value}', { value })}>
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {entries.map(({ label, act, variant }) => (
          <DropdownMenuItem key={label} variant={variant} onSelect={() => void act?.(kit)}>
            {label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function EditButton({ kit, actions: { edit }, label }: KitProps & { label: string }) {
  const t = useTranslation()
  const value = useNameOf(kit)
  // Comes after the hooks above, so their order stays the same whether or not editing is allowed.
  if (!edit) return null
  return (
    <Button
      variant="outline"
      aria-label={t('Edit brand kit {value}', { value })}
      onClick={() => void edit(kit)}
    >
      <Pencil aria-hidden />
      {label}
    </Button>
  )
}

/** A kit in the grid. */
export function KitCard(props: KitProps) {
  const t = useTranslation()
  const { kit } = props
  // The card takes the full height of its grid cell, and mt-auto pushes the chips, dots and button
  // to the bottom, so they line up across cards with longer and shorter descriptions. A chip uses
  // its singular label for a count of exactly 1; 0 takes the plural.
  return (
    <article aria-label={useNameOf(kit)} className="flex flex-col overflow-hidden rounded-xl border bg-card">
      <div className="relative grid h-28 place-items-center" style={gradientOf(kit)}>
        {kit.logoUrl && (
          <img src={kit.logoUrl} alt={t('Logo')} className="max-h-14 max-w-[60%] object-contain" />
        )}
        {kit.isGlobalDefaultDisplay && (
          <Badge className="absolute top-3 left-3 border-0 bg-black/45 text-white">
            {t('Global Default')}
          </Badge>
        )}
      </div>
      <div className="flex flex-1 flex-col gap-3 p-4 pt-3">
        <div>
          <div className="-mr-2 flex min-h-9 items-center">
            <div className="min-w-0 flex-1">
              <Name kit={kit} />
            </div>
            <Menu {...props} hasEdit />
          </div>
          <p className="line-clamp-2 text-sm text-muted-foreground wrap-anywhere">{kit.displayDescription}</p>
        </div>
        <div className="mt-auto flex flex-wrap gap-1.5">
          {brandKitSummaryChips(kit).map(({ icon, count, label, one }) => (
            <Badge key={label} variant="secondary">
              <span aria-hidden>{icon}</span>
              {`${count} ${t(count === 1 ? one : label)}`}
            </Badge>
          ))}
        </div>
        <ColorDots colors={kit.colors} />
        <EditButton {...props} label={t('Edit Brand Kit')} />
      </div>
    </article>
  )
}

/** A kit in the list. */
export function KitRow(props: KitProps) {
  const t = useTranslation()
  const { kit } = props
  // The edit button stands in the row itself, so the menu gets hasEdit false and doesn't offer the
  // same thing twice. The color dots give way first on narrow screens.
  return (
    <article aria-label={useNameOf(kit)} className="flex items-center gap-3 rounded-xl border bg-card p-3">
      <span className="size-11 shrink-0 rounded-lg" style={gradientOf(kit)} />
      <div className="min-w-0 flex-1">
        <Name kit={kit} />
        <p className="truncate text-sm text-muted-foreground">
          {kit.displayDescription || t('No description')}
        </p>
      </div>
      <ColorDots colors={kit.colors} className="mr-2 max-md:hidden" />
      <EditButton {...props} label={t('Edit')} />
      <Menu {...props} hasEdit={false} />
    </article>
  )
}
