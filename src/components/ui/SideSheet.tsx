import { cn } from '@/lib/look/classNames'
import { DialogContent, type DialogContentProps } from './Dialog'
import './sideSheet.css'

const SIDES = {
  left: 'mr-auto ml-0 h-dvh max-h-none w-96 max-w-[85vw] border-y-0 border-l-0',
  right: 'mr-0 ml-auto h-dvh max-h-none w-96 max-w-[85vw] border-y-0 border-r-0',
  bottom: 'mt-auto mb-0 max-h-[85dvh] w-full max-w-none rounded-t-2xl border-x-0 border-b-0',
} as const

export interface SideSheetContentProps extends DialogContentProps {
  side?: keyof typeof SIDES
}

/** The panel of a `Dialog` that slides in from an edge of the window. */
export function SideSheetContent({ side = 'right', className, ...props }: SideSheetContentProps) {
  return (
    <DialogContent
      data-side={side}
      className={cn('side-sheet flex flex-col rounded-none', SIDES[side], className)}
      {...props}
    />
  )
}
