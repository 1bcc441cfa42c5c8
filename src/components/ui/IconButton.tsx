import type { LucideIcon } from 'lucide-react'
import { Button, type ButtonProps } from './Button'

export interface IconButtonProps extends Omit<ButtonProps, 'asChild' | 'children'> {
  icon: LucideIcon
  /** Read out, and shown as the tooltip. */
  label: string
}

/** A button that shows nothing but an icon. */
export const IconButton = ({ icon: Icon, label, ...button }: IconButtonProps) => (
  <Button type="button" variant="ghost" size="icon" aria-label={label} title={label} {...button}>
    <Icon aria-hidden />
  </Button>
)
