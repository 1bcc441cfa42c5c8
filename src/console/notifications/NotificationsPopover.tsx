import type { ComponentProps } from 'react'
import { Popover, PopoverAnchor, PopoverContent } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import NotificationsPanel from './NotificationsPanel'

type Props = ComponentProps<typeof NotificationsPanel> & { bell: HTMLElement }

/** The notifications under their bell. It is open for as long as it is mounted. */
export default function NotificationsPopover({ bell, ...panel }: Props) {
  const t = useTranslation()
  return (
    <Popover open onOpenChange={panel.onClose}>
      <PopoverAnchor virtualRef={{ current: bell }} />
      <PopoverContent
        align="end"
        sideOffset={8}
        collisionPadding={12}
        aria-label={t('Notifications')}
        className="flex h-113 w-96 flex-col p-0"
        // A press on the bell closes it by itself.
        onInteractOutside={(event) => bell.contains(event.target as Node) && event.preventDefault()}
        onCloseAutoFocus={() => document.activeElement === document.body && bell.focus()}
      >
        <NotificationsPanel {...panel} />
      </PopoverContent>
    </Popover>
  )
}
