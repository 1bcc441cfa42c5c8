import { cn } from '@/lib/look/classNames'

/**
 * The box of the open side panel: a column beside the stage or, on a phone, the whole page.
 * `will-change` gives it a layer of its own. Without that, the browser would compare each message
 * with each picture on stage at every key press.
 */
export const panelClasses = (isPhone: boolean): string =>
  cn(
    'flex min-h-0 flex-col bg-sidebar outline-none will-change-[opacity]',
    isPhone
      ? 'absolute inset-0 z-40 pt-(--studio-top-inset) pr-[env(safe-area-inset-right)] pl-[env(safe-area-inset-left)]'
      : 'w-(--studio-panel-width) border-l [grid-area:panel]',
  )
