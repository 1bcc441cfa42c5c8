/*
 * Wraps a trigger and any content in a bottom drawer whose open state belongs to the caller. The
 * title and description stand outside the children, so they show even while the content is still
 * loading.
 */
import type { ReactNode } from 'react'
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle, DrawerTrigger } from '@/components/ui/Drawer'
import { useTranslation } from '@/lib/language/translate'

interface TimezoneDrawerProps {
  open: boolean
  onOpenChange: (isOpen: boolean) => void
  /**
   * Must be one element that accepts props, because asChild merges the opening behaviour into it.
   */
  trigger: ReactNode
  children: ReactNode
}

/** Holds the zone picker's list on narrow screens. */
export default function TimezoneDrawer({ trigger, children, ...state }: TimezoneDrawerProps) {
  const t = useTranslation()
  return (
    <Drawer {...state}>
      <DrawerTrigger asChild>{trigger}</DrawerTrigger>
      <DrawerContent className="h-[85dvh]">
        <DrawerTitle>{t('Choose your timezone')}</DrawerTitle>
        <DrawerDescription className="pb-3">{t('Start typing to find it fast.')}</DrawerDescription>
        {children}
      </DrawerContent>
    </Drawer>
  )
}
