import { LAYER_CLASSES } from '@/lib/look/layers'

/** The dark look of dialogs that stand above everything in the Studio: hand these to `DialogContent` and `Button`. */
export const STUDIO_DIALOG_OVERLAY_STYLE = `${LAYER_CLASSES.studioDialogOverlay} bg-black/80 backdrop-blur-sm dark:bg-black/80`

/** The caller sets the maximum width. */
export const STUDIO_DIALOG_PANEL_STYLE = `${LAYER_CLASSES.studioDialog} dark w-[calc(100vw-2rem)] overflow-hidden rounded-2xl border border-white/10 bg-linear-to-b from-stage-tile to-background text-white shadow-2xl`

const BUTTON = 'min-h-11 transition motion-safe:hover:-translate-y-px motion-safe:active:scale-98'

export const STUDIO_DIALOG_PRIMARY_BUTTON_STYLE = `${BUTTON} bg-linear-to-r from-violet-600 to-indigo-600 font-semibold text-white disabled:pointer-events-none disabled:opacity-40`

export const STUDIO_DIALOG_SECONDARY_BUTTON_STYLE = `${BUTTON} bg-white/8 text-slate-200 hover:bg-white/14`

/** A slowly drifting light at the top edge of such a dialog. */
export function DialogAmbientGlow() {
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute inset-x-0 -top-20 mx-auto h-40 w-2/3 rounded-[50%] bg-linear-to-r from-violet-600/35 to-cyan-400/25 blur-3xl motion-safe:animate-drift"
    />
  )
}
