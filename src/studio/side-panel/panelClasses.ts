import { cn } from '@/lib/look/classNames'

/**
 * The box of the unfolded side panel: a column beside the stage, on a phone the whole page. It is composited as one
 * group: the browser would else weigh each message against each picture on stage, at every key press.
 */
export const panelClasses = (isPhone: boolean): string =>
  cn(
    'flex min-h-0 flex-col bg-sidebar outline-none will-change-[opacity]',
    isPhone
      ? 'absolute inset-0 z-40 pt-(--studio-top-inset) pr-[env(safe-area-inset-right)] pl-[env(safe-area-inset-left)]'
      : 'w-(--studio-panel-width) border-l [grid-area:panel]',
  )
