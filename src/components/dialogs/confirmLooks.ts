/*
 * Two lookup tables turn the icon and tone names of a confirm question into a Lucide component and
 * a set of class names. Both are a `Record` over a union from `confirmDialog`, so a name added
 * there doesn't compile until it has an entry here.
 */
import {
  FolderX,
  MessageSquare,
  Mic,
  Package,
  Radio,
  ShieldAlert,
  Sparkles,
  Trash2,
  TriangleAlert,
  type LucideIcon,
} from 'lucide-react'
import type { ButtonLook } from '@/components/ui/buttonClasses'
import type { ConfirmIcon, ConfirmTone } from '@/lib/dialogs/confirmDialog'

export const CONFIRM_ICONS: Record<ConfirmIcon, LucideIcon> = {
  trash: Trash2,
  shield: ShieldAlert,
  warning: TriangleAlert,
  stream: Radio,
  product: Package,
  mic: Mic,
  folder: FolderX,
  chat: MessageSquare,
  sparkles: Sparkles,
}

export interface ConfirmLook {
  /** Icon frame and the light around it. */
  frame: string
  /** Badge and its dot. */
  accent: string
  chip: string
  button: ButtonLook['variant']
  /**
   * Only `warning` sets it: it takes the `default` variant, as `primary` does, and recolors
   * background, text, hover and pressed state with these classes.
   */
  buttonClass?: string
}

export const CONFIRM_LOOKS: Record<ConfirmTone, ConfirmLook> = {
  danger: {
    frame:
      'border-destructive/35 bg-destructive/12 text-destructive shadow-[0_0_36px_-6px_hsl(var(--destructive)/0.55)]',
    accent: 'text-destructive',
    chip: 'border-destructive/30 bg-destructive/8',
    button: 'destructive',
  },
  warning: {
    frame: 'border-warning/35 bg-warning/12 text-warning shadow-[0_0_36px_-6px_hsl(var(--warning)/0.5)]',
    accent: 'text-warning',
    chip: 'border-warning/30 bg-warning/8',
    button: 'default',
    buttonClass: 'bg-stage-warning text-slate-950 hover:bg-stage-warning/85 active:bg-stage-warning/75',
  },
  primary: {
    frame: 'border-primary/40 bg-primary/12 text-primary shadow-[0_0_36px_-6px_hsl(var(--primary)/0.6)]',
    accent: 'text-primary',
    chip: 'border-primary/30 bg-primary/8',
    button: 'default',
  },
}
