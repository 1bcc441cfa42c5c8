/*
 * Draws the actions of a row as a main button, an optional pencil and a menu for the rest. Two
 * things can stop an action: an obstacle that belongs to the row, whose reason is shown, and a
 * missing run, which means that the list is busy. An action picked in the menu is held in a ref
 * until the menu has closed, and only then passed to run.
 */
import { Ellipsis, Pencil } from 'lucide-react'
import { useRef } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { type LibraryRow, unsignedCopiesOf } from '../rows/libraryRows'
import { ACTION_LABELS, obstacleOf, type RowAction } from '../rows/rowActions'
import { nameOf } from './rowCells'

export interface RowActionsProps {
  row: LibraryRow
  actions: readonly RowAction[]
  /** Missing while the list is busy. */
  run?: (action: RowAction, row: LibraryRow) => void
}

/**
 * Removals go to the end of the menu and get the destructive look, whatever their place in the
 * given actions.
 */
const isRemoval = (action: RowAction) => action === 'onDelete' || action === 'onDeleteCopy'

/**
 * Other Button props are spread last in the button, so a caller's variant or size replaces the
 * default there.
 */
type RowActionButtonProps = Omit<RowActionsProps, 'actions'> & { action: RowAction } & ButtonProps

/**
 * While the list is busy, the button does nothing. It can still take the focus, which a closing
 * dialog gives back to it.
 */
export function RowActionButton({ row, action, run, children, ...props }: RowActionButtonProps) {
  const t = useTranslation()
  // The reason is a hint on the surrounding span, because a disabled button may get no pointer
  // events. A busy list sets only aria-disabled, which leaves the button focusable.
  const obstacle = obstacleOf(row, action)
  return (
    <span title={obstacle ? t(obstacle) : undefined} className="inline-flex">
      <Button
        variant="outline"
        size="sm"
        disabled={obstacle !== null}
        aria-disabled={!run || undefined}
        onClick={() => run?.(action, row)}
        {...props}
      >
        {children ?? t(ACTION_LABELS[action])}
      </Button>
    </span>
  )
}

function RowMenu({ row, actions, run }: RowActionsProps) {
  const t = useTranslation()
  const trigger = useRef<HTMLButtonElement>(null)
  const chosen = useRef<RowAction | null>(null)
  // The action waits until the menu is gone, so that its dialog later gives the focus back to the row.
  const runChosen = (event: Event) => {
    // Closed without a choice, for instance with Escape: the menu handles the focus in its own
    // way.
    if (!chosen.current) return
    event.preventDefault()
    // Comes before run, so that the trigger already has the focus when the action opens its
    // dialog.
    trigger.current?.focus()
    run?.(chosen.current, row)
    // The menu stays mounted between uses. Without this reset, closing it later without a choice
    // would run the old action again.
    chosen.current = null
  }
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button
          ref={trigger}
          variant="ghost"
          size="icon"
          className="size-8"
          aria-label={
            row.kind === 'group' ? t('Group actions') : t('Actions for {title}', { title: nameOf(row) })
          }
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" onCloseAutoFocus={runChosen}>
        {[...actions.filter((action) => !isRemoval(action)), ...actions.filter(isRemoval)].map((action) => {
          // Here the reason is written out under the label. Unlike the button, an item is fully
          // disabled while the list is busy too.
          const obstacle = obstacleOf(row, action)
          return (
            <DropdownMenuItem
              key={action}
              variant={isRemoval(action) ? 'destructive' : 'default'}
              disabled={!run || obstacle !== null}
              onSelect={() => (chosen.current = action)}
            >
              <span>
                {t(ACTION_LABELS[action])}
                {obstacle && <span className="block text-xs">{t(obstacle)}</span>}
              </span>
            </DropdownMenuItem>
          )
        })}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** The end of a row: its primary action as a button, the others behind "···". */
export function LibraryRowActions({ row, actions: [primary, ...others], run }: RowActionsProps) {
  const t = useTranslation()
  if (!primary) return null
  const isInGroup = row.kind === 'copy' && row.isInGroup
  // The pencil is a shortcut: 'onEdit' stays in the menu as well. Copies within a group have it in
  // the menu alone, and where editing is the primary action there is no pencil beside it.
  const hasEditButton = others.includes('onEdit') && !isInGroup
  // False for anything but a group, while a group gives a number that may be 0. The label
  // therefore tests against false: three unsigned copies add "(3)", and none adds "(0)".
  const unsigned = row.kind === 'group' && unsignedCopiesOf(row).length
  return (
    <div className="flex items-center justify-end gap-1">
      {hasEditButton && (
        <RowActionButton
          {...{ row, run }}
          action="onEdit"
          variant="ghost"
          size="icon"
          className="size-8 text-muted-foreground"
          title={t('Edit')}
          aria-label={t('Edit {title}', { title: row.title })}
        >
          <Pencil aria-hidden />
        </RowActionButton>
      )}
      <RowActionButton
        {...{ row, run }}
        action={primary}
        variant={primary === 'onHostSign' ? 'default' : 'outline'}
      >
        {primary === 'onResendExpired' ? t('Resend') : t(ACTION_LABELS[primary])}
        {unsigned !== false && ` (${unsigned})`}
      </RowActionButton>
      {others.length > 0 ? (
        <RowMenu {...{ row, run }} actions={others} />
      ) : (
        <span className="w-8 shrink-0 @max-[44rem]:hidden" />
      )}
    </div>
  )
}
