import { CircleAlert, CircleCheck, ExternalLink, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'

/** What the page hands the dialog of a service. It is open while it is mounted. */
export interface ConnectionDialogProps<Status> {
  /** With `error` when it could not be read. */
  status?: Status & { error?: string }
  /** There is no status yet. */
  loading?: boolean
  /** The status is being read, for the first time or again. */
  isChecking?: boolean
  onRefresh: () => Promise<unknown>
  onClose: () => void
}

interface IntegrationDialogProps {
  icon: LucideIcon
  title: string
  description: ReactNode
  standInUrl?: string
  closeLabel?: string
  className?: string
  /** The buttons beside "Close". */
  actions?: ReactNode
  onClose: () => void
  children: ReactNode
}

/** The frame of an integration's dialog: its body scrolls between a fixed head and fixed buttons. */
export function IntegrationDialog(props: IntegrationDialogProps) {
  const t = useTranslation()
  const {
    icon: Icon,
    title,
    description,
    closeLabel = t('Close'),
    className,
    actions,
    onClose,
    children,
  } = props
  const standInUrl = safeLink(props.standInUrl)
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className={cn('flex max-w-xl flex-col gap-0 overflow-clip p-0 sm:max-h-[90dvh]', className)}
      >
        <DialogHeader className="p-6 pr-12 pb-4">
          <DialogTitle className="flex items-center gap-2.5">
            <Icon aria-hidden className="size-5 shrink-0 text-highlight" />
            {title}
          </DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        <div className="relative flex min-h-0 grow flex-col gap-5 overflow-y-auto overscroll-contain px-6 pt-1 pb-6 *:shrink-0">
          {children}
          {standInUrl && (
            <a
              href={standInUrl}
              target="_blank"
              rel="noopener noreferrer"
              className="focus-ring flex items-center gap-1.5 self-start text-xs text-muted-foreground underline"
            >
              {t('A stand-in answers for this service here. Open its page')}
              <ExternalLink aria-hidden className="size-3 shrink-0" />
            </a>
          )}
        </div>
        <div className="flex flex-wrap justify-end gap-2 border-t p-4 max-sm:*:px-2.5 sm:px-6">
          <Button variant="ghost" className="mr-auto" onClick={onClose}>
            {closeLabel}
          </Button>
          {actions}
        </div>
      </DialogContent>
    </Dialog>
  )
}

/** Says how a link stands: green when all is well, amber otherwise. */
export function StatusBox({
  isWell,
  title,
  children,
}: {
  isWell: boolean
  title: string
  children?: ReactNode
}) {
  const Icon = isWell ? CircleCheck : CircleAlert
  return (
    <div
      role="status"
      className={cn(
        'flex gap-3 rounded-xl border p-4 text-sm',
        isWell ? 'border-success/30 bg-success/8' : 'border-warning/35 bg-warning/8',
      )}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', isWell ? 'text-success' : 'text-warning')} />
      <div className="flex min-w-0 flex-1 flex-col gap-1 text-foreground/75 wrap-anywhere">
        <p className="font-medium text-foreground">{title}</p>
        {children}
      </div>
    </div>
  )
}

/** A button that is off and spins while its request runs. */
export function BusyButton({ isBusy, disabled, children, ...props }: ButtonProps & { isBusy: boolean }) {
  return (
    <Button disabled={isBusy || disabled} {...props}>
      {isBusy && <Spinner />}
      {children}
    </Button>
  )
}
