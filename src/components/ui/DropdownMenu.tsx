/*
 * Styles the Radix dropdown menu and adds what depends on its measured size and place. The main
 * menu and submenus share one panel look, and both keep hold of their mounted element through
 * `useContentNodeRef`. That element feeds the hooks for closing, side and offset, and `MoreBelow`,
 * which shows a fade while entries are cut off. Until the menu is mounted, these get null in its
 * place.
 */
import { Check, ChevronDown, ChevronRight } from 'lucide-react'
import { DropdownMenu as MenuKit } from 'radix-ui'
import { useEffect, useState, type ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { useFloatingContainer } from './FloatingLayer'
import { useCloseWhenDetached } from './useCloseWhenDetached'
import { useContentNodeRef } from './useContentNodeRef'
import { useRoomySide } from './useRoomySide'
import { useSubmenuSideOffset, type SidePadding } from './useSubmenuSideOffset'
import { watchLayout } from './watchLayout'

/** Distance, in px, that every menu keeps from the edges of the viewport. */
const MENU_COLLISION_PADDING = 8

/** How menus come and go, for people who don't mind motion. */
const MENU_ANIMATION_CLASSES = 'motion-safe:floating-motion'

export const DropdownMenu = MenuKit.Root
export const DropdownMenuTrigger = MenuKit.Trigger
export const DropdownMenuGroup = MenuKit.Group
export const DropdownMenuSub = MenuKit.Sub

/**
 * `min()` keeps the minimum width within the room there is: with 100 px free it is 100 px, not
 * 8rem. In CSS a `min-width` beats a `max-width`, so a plain 8rem would stick out. `scroll-py-9`
 * keeps an entry that is scrolled into view off the edges, where the fade lies.
 */
const PANEL = cn(
  LAYER_CLASSES.menu,
  'min-w-[min(8rem,var(--radix-dropdown-menu-content-available-width))] max-w-(--radix-dropdown-menu-content-available-width)',
  'max-h-(--radix-dropdown-menu-content-available-height) scroll-py-9 overflow-x-hidden overflow-y-auto overscroll-contain',
  'rounded-xl border bg-popover p-1 text-popover-foreground shadow-float outline-none',
  MENU_ANIMATION_CLASSES,
)

/**
 * Icons get `size-4` unless they have a size class of their own.
 */
const ITEM = [
  'relative flex min-h-8 cursor-default items-center gap-1.5 rounded-md px-2.5 py-1.5 text-sm outline-none select-none pointer-coarse:min-h-11',
  'data-highlighted:bg-accent data-highlighted:text-accent-foreground data-disabled:pointer-events-none data-disabled:opacity-50',
  '[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-4',
].join(' ')

/** Indents an entry, to line it up with those that have a check mark. */
interface Inset {
  /**
   * Moves the text from 0.625rem to 2rem, where that of a checkbox entry begins.
   */
  inset?: boolean
}

/** A fade with an arrow at the lower edge, while there are more entries below it. */
function MoreBelow({ menu }: { menu: HTMLElement | null }) {
  // Starts false, so no fade shows before the first measurement.
  const [isCut, setIsCut] = useState(false)
  useEffect(() => {
    if (!menu) return
    // 4 px are the padding under the last entry.
    const measure = () => setIsCut(menu.scrollHeight - menu.scrollTop - menu.clientHeight > 4)
    measure()
    // What `watchLayout` returns becomes the effect's cleanup.
    return watchLayout([menu], measure)
  }, [menu])
  // The sticky box has no height, so showing it doesn't change the `scrollHeight` measured above
  // through a row of its own. Clicks pass through to the entries beneath it.
  return (
    isCut && (
      <div aria-hidden className="pointer-events-none sticky -bottom-1 z-1 h-0">
        <div className="absolute -inset-x-1 bottom-0 flex h-12 items-end justify-center bg-linear-to-t from-popover from-40% to-transparent pb-1">
          <ChevronDown className="size-4 text-muted-foreground" />
        </div>
      </div>
    )
  )
}

export function DropdownMenuContent({
  side,
  align,
  sideOffset = 4,
  collisionPadding = MENU_COLLISION_PADDING,
  hideWhenDetached = true,
  className,
  ref,
  children,
  ...props
}: ComponentProps<typeof MenuKit.Content>) {
  const [content, contentRef] = useContentNodeRef(ref)
  // Null switches the closing off, so a caller's `hideWhenDetached={false}` holds for both the kit
  // and this hook.
  useCloseWhenDetached(hideWhenDetached ? content : null)
  // When the hook names a side, it wins over the caller's `side`, and `align` becomes `start`.
  // Otherwise both stay as the caller set them.
  const roomySide = useRoomySide(content)
  return (
    <MenuKit.Portal container={useFloatingContainer()}>
      <MenuKit.Content
        ref={contentRef}
        side={roomySide ?? side}
        align={roomySide ? 'start' : align}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        hideWhenDetached={hideWhenDetached}
        className={cn(PANEL, className)}
        {...props}
      >
        {children}
        <MoreBelow menu={content} />
      </MenuKit.Content>
    </MenuKit.Portal>
  )
}

export function DropdownMenuSubContent({
  sideOffset,
  collisionPadding = MENU_COLLISION_PADDING,
  className,
  ref,
  children,
  ...props
}: ComponentProps<typeof MenuKit.SubContent>) {
  const [content, contentRef] = useContentNodeRef(ref)
  // The same `collisionPadding` goes to the hook and to the kit, so both reckon with one distance
  // from the edges. The cast only narrows the type for the hook and changes nothing at run time.
  const offset = useSubmenuSideOffset(content, sideOffset, collisionPadding as SidePadding)
  return (
    <MenuKit.Portal container={useFloatingContainer()}>
      <MenuKit.SubContent
        ref={contentRef}
        sideOffset={offset}
        collisionPadding={collisionPadding}
        hideWhenDetached
        className={cn(PANEL, className)}
        {...props}
      >
        {children}
        <MoreBelow menu={content} />
      </MenuKit.SubContent>
    </MenuKit.Portal>
  )
}

export interface DropdownMenuItemProps extends ComponentProps<typeof MenuKit.Item>, Inset {
  /** "destructive" for what removes, ends or deletes. */
  variant?: 'default' | 'destructive'
}

/**
 * `default` and no variant look the same. The destructive classes also set the highlighted colors,
 * which would otherwise be those of `ITEM`.
 */
export function DropdownMenuItem({ variant, inset, className, ...props }: DropdownMenuItemProps) {
  return (
    <MenuKit.Item
      className={cn(
        ITEM,
        variant === 'destructive' &&
          'text-destructive data-highlighted:bg-destructive/15 data-highlighted:text-destructive',
        inset && 'pl-8',
        className,
      )}
      {...props}
    />
  )
}

/**
 * The place for the check mark is always there and stands outside the flow, so ticking doesn't
 * shift the text. It spans 0.625rem to 1.625rem from the left, and the text begins at 2rem.
 */
export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof MenuKit.CheckboxItem>) {
  return (
    <MenuKit.CheckboxItem className={cn(ITEM, 'pl-8', className)} {...props}>
      <span className="absolute left-2.5 grid size-4 place-items-center">
        <MenuKit.ItemIndicator>
          <Check aria-hidden className="size-4 text-highlight" />
        </MenuKit.ItemIndicator>
      </span>
      {children}
    </MenuKit.CheckboxItem>
  )
}

/**
 * `inset` is taken out of the props so that it doesn't end up as an attribute on the element.
 */
export function DropdownMenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof MenuKit.Label> & Inset) {
  return (
    <MenuKit.Label
      className={cn('px-2.5 py-1.5 text-xs font-medium text-muted-foreground', inset && 'pl-8', className)}
      {...props}
    />
  )
}

/**
 * `-mx-1` cancels the panel's `p-1`, so the line reaches both edges.
 */
export function DropdownMenuSeparator({ className, ...props }: ComponentProps<typeof MenuKit.Separator>) {
  return <MenuKit.Separator className={cn('-mx-1 my-1 h-px bg-border', className)} {...props} />
}

/**
 * The open state keeps its own background, so the entry stays marked while the highlight is in the
 * submenu. `ml-auto` pushes the arrow to the far end.
 */
export function DropdownMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof MenuKit.SubTrigger> & Inset) {
  return (
    <MenuKit.SubTrigger
      className={cn(ITEM, 'data-[state=open]:bg-accent', inset && 'pl-8', className)}
      {...props}
    >
      {children}
      <ChevronRight aria-hidden className="ml-auto text-muted-foreground" />
    </MenuKit.SubTrigger>
  )
}
