import type { ReactNode } from 'react'
import {
  Dialog,
  DialogContent,
  type DialogContentProps,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from './Dialog'

export interface TitledDialogProps extends Omit<DialogContentProps, 'title'> {
  title: ReactNode
  /** What it is for. */
  description?: ReactNode
  /** Left out by a dialog that is open for as long as it is mounted. */
  isOpen?: boolean
  onClose: () => void
}

/** A dialog with its title and a line about it above what it holds. */
export function TitledDialog({
  title,
  description,
  isOpen = true,
  onClose,
  children,
  ...content
}: TitledDialogProps) {
  return (
    <Dialog open={isOpen} onOpenChange={(willBeOpen) => willBeOpen || onClose()}>
      <DialogContent {...(!description && { 'aria-describedby': undefined })} {...content}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {description && <DialogDescription>{description}</DialogDescription>}
        </DialogHeader>
        {children}
      </DialogContent>
    </Dialog>
  )
}
