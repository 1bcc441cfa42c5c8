/*
 * Styles the `vaul` drawer as a sheet at the bottom edge, with an overlay that handles taps by
 * itself. `DrawerContent` mounts the overlay and the sheet side by side in one portal; titles and
 * descriptions go inside it as children. Both surfaces let pointer events through once their state
 * is `closed`, so a drawer on its way out doesn't block the page.
 */
import type { ComponentProps } from 'react'
import { Drawer as DrawerKit } from 'vaul'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { FloatingLayer } from './FloatingLayer'
import { useOverlayTap } from './useOverlayTap'

export const Drawer = DrawerKit.Root
export const DrawerTrigger = DrawerKit.Trigger

function DrawerOverlay({
  className,
  onPointerDown,
  onPointerUp,
  onTouchEnd,
  ...props
}: ComponentProps<typeof DrawerKit.Overlay>) {
  // The caller's three handlers go through the hook, and its result is spread last, so nothing in
  // `props` can replace the tap handling.
  const tapHandlers = useOverlayTap({ onPointerDown, onPointerUp, onTouchEnd })
  return (
    <DrawerKit.Overlay
      data-halvo-overlay=""
      data-halvo-touch-tap="self"
      className={cn(
        LAYER_CLASSES.drawer,
        'fixed inset-0 touch-manipulation bg-black/80 data-[state=closed]:pointer-events-none!',
        className,
      )}
      {...props}
      {...tapHandlers}
    />
  )
}

export interface DrawerContentProps extends ComponentProps<typeof DrawerKit.Content> {
  overlayClassName?: string
}

/** A sheet from the bottom edge, for what a menu or popover shows on wide screens. Long content scrolls inside. */
export function DrawerContent({
  className,
  overlayClassName,
  onCloseAutoFocus,
  children,
  ...props
}: DrawerContentProps) {
  // Overlay and sheet have the same layer class, so the sheet must come second to be painted
  // above. The bar at the top stands outside the scrolling `div` and stays put; `min-h-0` lets
  // that `div` shrink below its content, without which it would not scroll.
  return (
    <DrawerKit.Portal>
      <DrawerOverlay className={overlayClassName} />
      <DrawerKit.Content
        className={cn(
          LAYER_CLASSES.drawer,
          'fixed inset-x-0 bottom-0 flex max-h-[85dvh] flex-col rounded-t-[10px] border-t bg-popover text-popover-foreground shadow-float outline-none',
          'pb-[env(safe-area-inset-bottom)] data-[state=closed]:pointer-events-none!',
          className,
        )}
        onCloseAutoFocus={(event) => {
          // The caller goes first: if it prevents the event, it has placed the focus itself and
          // nothing is added. Otherwise a coarse pointer cancels the return of the focus, and a
          // fine one leaves it to the kit.
          onCloseAutoFocus?.(event)
          // On touch screens the returning focus scrolls the page and may open the keyboard.
          if (!event.defaultPrevented && hasCoarsePointer()) event.preventDefault()
        }}
        {...props}
      >
        <FloatingLayer>
          <div aria-hidden className="mx-auto my-3 h-1.5 w-25 shrink-0 rounded-full bg-foreground/20" />
          <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain">{children}</div>
        </FloatingLayer>
      </DrawerKit.Content>
    </DrawerKit.Portal>
  )
}

export function DrawerTitle({ className, ...props }: ComponentProps<typeof DrawerKit.Title>) {
  return <DrawerKit.Title className={cn('px-4 text-xl font-semibold wrap-anywhere', className)} {...props} />
}

export function DrawerDescription({ className, ...props }: ComponentProps<typeof DrawerKit.Description>) {
  return (
    <DrawerKit.Description
      className={cn('px-4 pt-1 text-sm text-muted-foreground wrap-anywhere', className)}
      {...props}
    />
  )
}
