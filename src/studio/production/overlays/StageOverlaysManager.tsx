/*
 * Lists the room's overlays and lets a host add, sort, show, hide, edit and remove them. The list
 * lives in the studio's overlays: changes go out through `change` or `edit`, and `useLive` renders
 * the result, including what hasn't reached the room yet. Only the open menu and the unfolded row
 * are local state, so closing the tab loses nothing else. New overlays, from a kind or from a
 * pack, pass through `append`, which adds them, unfolds the first and closes the menu.
 */
import { Eye, EyeOff, Layers, Package, Plus, Trash2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { StageOverlay } from '@/stage/rules/overlays/stageOverlay'
import { useStudio } from '../../state/useStudio'
import { RowButton } from '../panel/panelButtons'
import { SortableList } from '../panel/SortableList'
import { OverlayEditor } from './OverlayEditor'
import { createOverlay, OVERLAY_KINDS, overlayKindOf } from './overlayKinds'
import { copyOverlayPack, SEASONAL_OVERLAY_PACKS, type StageOverlayPack } from './overlayPacks'
import { overlaysOf } from './StudioOverlays'

const CHOICE =
  'focus-ring flex min-w-0 flex-col gap-1 rounded-xl border bg-field text-xs transition-colors hover:bg-accent'

/**
 * Hands over just the id of the kind. The overlay is built by the parent, which knows the list and
 * the brand kit that it depends on.
 */
function Kinds({ onChoose }: { onChoose: (kind: string) => void }) {
  const t = useTranslation()
  return (
    <div className="grid grid-cols-3 gap-1.5 motion-safe:animate-fade-in">
      {OVERLAY_KINDS.map(({ id, name, icon: Icon }) => (
        <button
          key={id}
          type="button"
          className={cn(CHOICE, 'items-center px-1 py-3')}
          onClick={() => onChoose(id)}
        >
          <Icon aria-hidden className="size-5 text-highlight" />
          {t(name)}
        </button>
      ))}
    </div>
  )
}

/**
 * Choosing a pack adds its overlays already visible, which is what the badge announces; an overlay
 * added by kind starts hidden.
 */
function Packs({ onChoose }: { onChoose: (pack: StageOverlayPack) => void }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-1.5 motion-safe:animate-fade-in">
      {SEASONAL_OVERLAY_PACKS.map((pack) => (
        <button
          key={pack.id}
          type="button"
          className={cn(CHOICE, 'p-3 text-left')}
          onClick={() => onChoose(pack)}
        >
          <span className="flex items-center justify-between gap-2 text-sm font-semibold">
            {t(pack.name)}
            <span className="size-2.5 shrink-0 rounded-full" style={{ backgroundColor: pack.color }} />
          </span>
          <span className="text-muted-foreground">{t(pack.description)}</span>
          <span className="flex items-center justify-between gap-2 text-muted-foreground">
            {t('{n} overlays · imports live', { n: pack.overlays.length })}
            <Badge variant="success">{t('Show live')}</Badge>
          </span>
        </button>
      ))}
    </div>
  )
}

/**
 * The row doesn't know whether others are unfolded. The manager decides that, which keeps it to
 * one row at a time.
 */
interface OverlayRowProps {
  overlay: StageOverlay
  /**
   * The grip for dragging, made by `SortableList` and merely placed here.
   */
  handle: ReactNode
  isUnfolded: boolean
  onToggle: () => void
}

/**
 * Edits are addressed by the overlay's id and not by its place in the list, so they still hit the
 * right one if the list is reordered meanwhile. The checkbox sets the opposite of what the row
 * shows, and not of a newer state: if the row shows a visible overlay, the click hides it even if
 * a colleague has just hidden it too.
 */
function OverlayRow({ overlay, handle, isUnfolded, onToggle }: OverlayRowProps) {
  const t = useTranslation()
  const overlays = overlaysOf(useStudio())
  const { id, name, isVisible, opacity } = overlay
  // An unknown type still gets a row, with the general name and icon, so that it can be renamed,
  // hidden or removed.
  const kind = overlayKindOf(overlay.type)
  // The opacity appears in the caption only below 100: at 85 it reads ' · 85%', at 100 nothing is
  // added. The editor is mounted only while the row is unfolded.
  return (
    <div className="rounded-xl border bg-card">
      <div className="flex items-center gap-1 px-1">
        {handle}
        <button
          type="button"
          aria-expanded={isUnfolded}
          title={name}
          className="focus-ring flex h-13 min-w-0 flex-1 items-center gap-2 rounded-lg text-left"
          onClick={onToggle}
        >
          <span
            className={cn(
              'grid size-8 shrink-0 place-items-center rounded-lg',
              isVisible ? 'bg-primary text-primary-foreground' : 'bg-muted text-muted-foreground',
            )}
          >
            <kind.icon aria-hidden className="size-4" />
          </span>
          <span className="min-w-0 truncate text-sm font-medium">
            {name}
            <span className="block truncate text-xs font-normal text-muted-foreground">
              {t(kind.name)}
              {opacity < 100 && ` · ${opacity}%`}
            </span>
          </span>
        </button>
        <Checkbox
          aria-label={t('Show {name}', { name })}
          className="mx-2 after:-inset-x-2"
          checked={isVisible}
          onCheckedChange={() => overlays.edit(id, () => ({ isVisible: !isVisible }))}
        />
        <RowButton
          icon={Trash2}
          label={t('Remove {name}', { name })}
          className="hover:text-destructive"
          // After a removal the next overlay is under the pointer, so only the first click of a
          // double click counts.
          onClick={onFirstClick(() => overlays.change((all) => all.filter((other) => other.id !== id)))}
        />
      </div>
      {isUnfolded && <OverlayEditor overlay={overlay} onEdit={(changesTo) => overlays.edit(id, changesTo)} />}
    </div>
  )
}

/** The production panel's tab of overlays. The list is the room's, so it outlives this tab. */
export function StageOverlaysManager() {
  const t = useTranslation()
  const studio = useStudio()
  const overlays = overlaysOf(studio)
  const list = useLive(overlays)
  // A single value for both menus, so opening one closes the other.
  const [menu, setMenu] = useState<'packs' | 'kinds' | null>(null)
  // Kept as an id, so the same overlay stays unfolded when rows are moved. After a removal the id
  // simply matches no row.
  const [unfoldedId, setUnfoldedId] = useState<string>()
  // A click on the open menu's button closes it. With 'packs' open, 'packs' leads to null and
  // 'kinds' to 'kinds'.
  const menuButton = (name: typeof menu) => ({
    'aria-expanded': menu === name,
    onClick: () => setMenu(menu === name ? null : name),
  })
  // Works on the newest list and not on the rendered one. If the overlays are all in that state
  // already and nothing is waiting to be sent, `change` sees the same signature and sends nothing.
  const showAll = (isVisible: boolean) =>
    overlays.change((all) => all.map((overlay) => ({ ...overlay, isVisible })))

  // New overlays go to the end of the list, although their `zIndex` puts them in front: place in
  // the list and level on the stage are separate.
  function append(added: readonly StageOverlay[]) {
    overlays.change((all) => [...all, ...added])
    // Of a pack with four overlays only the first is unfolded. Nothing added would mean undefined,
    // which folds the open row.
    setUnfoldedId(added[0]?.id)
    setMenu(null)
  }

  // The brand kit is read from the room at the moment of the click, because this component doesn't
  // subscribe to it. Dragging saves the list in the order that `SortableList` reports and
  // renumbers no `zIndex`. The hint for an empty list gives way while a menu is open.
  return (
    <>
      <header className="flex flex-wrap items-center gap-1.5">
        <h3 className="flex-1 text-sm font-semibold">{t('Overlays')}</h3>
        <Button variant="outline" size="sm" {...menuButton('packs')}>
          <Package aria-hidden />
          {t('Packs')}
        </Button>
        <Button size="sm" {...menuButton('kinds')}>
          <Plus aria-hidden />
          {t('Add')}
        </Button>
      </header>
      {menu === 'packs' && <Packs onChoose={(pack) => append(copyOverlayPack(pack, list))} />}
      {menu === 'kinds' && (
        <Kinds onChoose={(kind) => append([createOverlay(kind, list, studio.room.get().liveBrandKit)])} />
      )}
      {list.length === 0 && !menu && (
        <EmptyState
          icon={Layers}
          className="py-6"
          title={t('No overlays yet')}
          message={t('Add a name, a logo or a ticker over the stage.')}
        />
      )}
      {list.length > 0 && (
        <div>
          <SortableList id="overlays" items={list} onReorder={(ordered) => overlays.change(() => ordered)}>
            {(overlay, handle) => (
              <OverlayRow
                overlay={overlay}
                handle={handle}
                isUnfolded={overlay.id === unfoldedId}
                onToggle={() => setUnfoldedId(overlay.id === unfoldedId ? undefined : overlay.id)}
              />
            )}
          </SortableList>
          <div className="flex flex-wrap gap-1.5 *:grow">
            <Button variant="outline" size="sm" onClick={() => showAll(true)}>
              <Eye aria-hidden />
              {t('Show All')}
            </Button>
            <Button variant="outline" size="sm" onClick={() => showAll(false)}>
              <EyeOff aria-hidden />
              {t('Hide All')}
            </Button>
          </div>
        </div>
      )}
    </>
  )
}
