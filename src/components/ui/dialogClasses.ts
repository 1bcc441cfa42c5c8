export const DIALOG_OVERLAY_CLASSES = 'fixed inset-0 bg-black/45 dark:bg-black/65 motion-safe:overlay-motion'

/** Centered by its margins: with a transform, lists opened inside would be cut off at the panel's edge. */
export const DIALOG_PANEL_CLASSES = [
  'fixed inset-0 m-auto grid h-fit max-h-[calc(100dvh-2rem)] w-[calc(100%-2rem)] max-w-lg grid-cols-1 gap-5 p-6',
  'overflow-y-auto overscroll-contain rounded-2xl border bg-popover text-popover-foreground shadow-float outline-none',
  'motion-safe:dialog-motion',
].join(' ')
