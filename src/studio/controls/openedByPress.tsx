import { useState, type ComponentProps, type ComponentType, type ReactElement, type RefCallback } from 'react'
import { FailedToOpen } from '@/components/parts/FailedToOpen'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { preloadablePage } from '@/lib/lazy/lazyPage'
import { loadAhead } from '../places/loadAhead'

/** What a menu gets from the control that opens it. It is mounted by the first press, so it starts open. */
export interface OpenedByPress {
  /** The control itself. The menu renders it as its trigger. */
  trigger: ReactElement
  /** For the menu's content. When the keyboard opened the menu, its first entry gets the focus. */
  contentRef?: RefCallback<HTMLElement>
}

type TriggerProps = Pick<
  ComponentProps<'button'>,
  'onClick' | 'aria-haspopup' | 'aria-expanded' | 'aria-busy'
>

interface TriggerOfMenu {
  renderTrigger: (props: TriggerProps) => ReactElement
}

/** The menu itself takes the focus first. */
const focusFirstEntry = (menu: HTMLElement | null) =>
  void setTimeout(() => menu?.querySelector<HTMLElement>('[role^=menuitem]')?.focus())

/**
 * A menu or popover that is loaded after the page, or by the first press if that comes sooner. Until then there is
 * the control alone.
 */
export function openedByPress<Props extends object>(
  popup: 'menu' | 'dialog',
  importMenu: () => Promise<{ default: ComponentType<Props & OpenedByPress> }>,
): ComponentType<Props & TriggerOfMenu> {
  const { Page: Menu, preload } = preloadablePage(importMenu)
  loadAhead(preload)
  return function MenuByPress({ renderTrigger, ...props }: Props & TriggerOfMenu) {
    const [press, setPress] = useState<'key' | 'pointer' | null>(null)
    if (!press)
      return renderTrigger({
        'aria-haspopup': popup,
        'aria-expanded': false,
        onClick: ({ detail }) => setPress(detail === 0 ? 'key' : 'pointer'),
      })
    return (
      <PartBoundary
        id="control-menu"
        pending={renderTrigger({ 'aria-haspopup': popup, 'aria-busy': true })}
        failed={<FailedToOpen onSaid={() => setPress(null)} />}
      >
        <Menu
          {...(props as unknown as Props)}
          trigger={renderTrigger({})}
          contentRef={press === 'key' ? focusFirstEntry : undefined}
        />
      </PartBoundary>
    )
  }
}
