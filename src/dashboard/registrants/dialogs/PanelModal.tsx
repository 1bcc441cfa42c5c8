import { type ReactNode, useState } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'

interface PanelModalProps {
  title: string
  description: string
  className?: string
  onClose: () => void
  onCloseAutoFocus?: (event: Event) => void
  children: ReactNode
}

/** A dialog that is open for as long as it is mounted, and gives the focus back to whatever opened it. */
export function PanelModal({
  title,
  description,
  className,
  onClose,
  onCloseAutoFocus,
  children,
}: PanelModalProps) {
  const [opener] = useState(() => document.activeElement)
  const placeFocus = (event: Event) => {
    onCloseAutoFocus?.(event)
    if (!event.defaultPrevented && opener instanceof HTMLElement) opener.focus()
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className={className} onCloseAutoFocus={placeFocus}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        {children}
      </DialogContent>
    </Dialog>
  )
}
