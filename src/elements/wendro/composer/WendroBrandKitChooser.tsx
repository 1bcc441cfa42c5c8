/*
 * Shows the account's brand kits in a dropdown, each as a two-colored dot with its name, and
 * reports the id of the chosen one. The owner holds the selection, which comes in as an id and is
 * looked up in the list. The trigger and the menu rows draw a kit with the same component.
 */
import { ChevronDown } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { WENDRO_POPUP_LAYER } from '@/lib/elements/wendroCatalog'
import { useTranslation } from '@/lib/language/translate'
import type { StoredBrandKit } from '../../editors/wizard/useBrandKits'
import { resolveWendroBrandColors } from '../builders/brandColors'

export interface WendroBrandKitChooserProps {
  brandKits: readonly StoredBrandKit[]
  selectedBrandKitId?: string | null
  onSelectBrandKit: (kitId: string) => void
}

/**
 * Without a kit it still draws a dot, from the colors resolved for undefined, and reads "Brand
 * kit". A kit whose name is empty reads "Untitled".
 */
function KitName({ kit }: { kit?: StoredBrandKit }) {
  const t = useTranslation()
  const { primary, accent } = resolveWendroBrandColors(kit)
  // The dot is 14 px wide at the default root size and has a 7 px right border, so the primary
  // color fills its left half and the accent color its right half.
  return (
    <>
      <span
        className="size-3.5 shrink-0 rounded-full border-r-7 ring-1 ring-border"
        style={{ backgroundColor: primary, borderColor: accent }}
      />
      <span className="max-w-44 truncate">{kit ? kit.name || t('Untitled') : t('Brand kit')}</span>
    </>
  )
}

/** Chooses the kit that colors new elements. Hidden for accounts without kits. */
export function WendroBrandKitChooser({
  brandKits,
  selectedBrandKitId,
  onSelectBrandKit,
}: WendroBrandKitChooserProps) {
  const t = useTranslation()
  if (brandKits.length === 0) return null
  // An id that matches no kit counts as no selection: the trigger shows the general name and no
  // row is checked. The `aria-label` is set only for a kit with a name; otherwise the visible text
  // names the button.
  const selected = brandKits.find(({ id }) => id === selectedBrandKitId)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          className="min-w-0 shrink px-2"
          aria-label={selected?.name ? t('Brand kit: {name}', { name: selected.name }) : undefined}
        >
          <KitName kit={selected} />
          <ChevronDown aria-hidden className="size-3.5 text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" style={{ zIndex: WENDRO_POPUP_LAYER }}>
        <DropdownMenuLabel>{t('Brand kit')}</DropdownMenuLabel>
        {brandKits.map((kit) => (
          <DropdownMenuCheckboxItem
            key={kit.id}
            checked={kit === selected}
            onSelect={() => onSelectBrandKit(kit.id)}
          >
            <KitName kit={kit} />
          </DropdownMenuCheckboxItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
