import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { ContractDialog } from '../core/dialog/ContractDialog'
import type { DialogRequest } from './useDialogRequest'

/** A line that says what is being waited for. */
export function WaitingLine({ children }: { children: ReactNode }) {
  return (
    <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
      <Spinner />
      {children}
    </p>
  )
}

/** Says that something has been done. */
export function DoneLine({ children }: { children: ReactNode }) {
  return (
    <p
      role="status"
      className="flex gap-2.5 rounded-lg border border-success/30 bg-success/10 px-3.5 py-3 text-sm"
    >
      <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
      <span className="min-w-0 wrap-anywhere">{children}</span>
    </p>
  )
}

/** Words of a contract or of a signer under their heading, with their line breaks. */
export function Wording({ heading, children }: { heading: string; children: ReactNode }) {
  return (
    <section className="grid gap-1.5">
      <h3 className="text-xs font-medium text-muted-foreground">{heading}</h3>
      <p className="rounded-lg border bg-muted/40 px-3.5 py-3 wrap-anywhere whitespace-pre-wrap">
        {children}
      </p>
    </section>
  )
}

const takeFocus = (button: HTMLButtonElement | null) => button?.focus()

interface RequestDialogProps {
  title: string
  subject?: ReactNode
  request: Pick<DialogRequest, 'state' | 'failure' | 'canSend'>
  /** Without `run` the button is disabled. */
  submit: { label: string; busyLabel: string; run?: () => void; isDestructive?: boolean }
  /** Stands in place of the content once the request is confirmed. */
  done?: ReactNode
  /** Further buttons, before the submitting one. */
  buttons?: ReactNode
  className?: string
  onClose: () => void
  children: ReactNode
}

/** A dialog around one request: it cannot be closed while that runs, shows why it failed, and ends with "Done". */
export function RequestDialog(props: RequestDialogProps) {
  const { request, submit, onClose } = props
  const t = useTranslation()
  const isRunning = request.state.at === 'running'
  const isDone = request.state.at === 'done'
  const run = request.canSend && !isDone ? submit.run : undefined
  const footer = isDone ? (
    <Button key="done" ref={takeFocus} type="button" onClick={onClose}>
      {t('Done')}
    </Button>
  ) : (
    <>
      <Button type="button" variant="ghost" disabled={isRunning} onClick={onClose}>
        {t('Cancel')}
      </Button>
      {props.buttons}
      {/* The button keeps the focus while the request runs, so that a keyboard user can retry. */}
      <Button
        type="submit"
        variant={submit.isDestructive ? 'destructive' : 'default'}
        disabled={!run && !isRunning}
        aria-disabled={isRunning || undefined}
      >
        {isRunning && <Spinner />}
        {isRunning ? submit.busyLabel : submit.label}
      </Button>
    </>
  )
  return (
    <ContractDialog
      title={props.title}
      description={props.subject}
      className={props.className}
      isLocked={isRunning}
      footer={footer}
      onDismiss={onClose}
      onSubmit={() => run?.()}
    >
      <div className="grid grid-cols-1 gap-4">
        {(isDone && props.done) || (
          <fieldset disabled={!request.canSend} className="grid min-w-0 grid-cols-1 gap-4">
            {props.children}
          </fieldset>
        )}
        {request.failure && (
          <Alert severity={request.failure.kind === 'unconfirmed' ? 'warning' : 'error'}>
            {t(request.failure.sentence)}
          </Alert>
        )}
      </div>
    </ContractDialog>
  )
}
