/*
 * Refunds an order in a dialog, from the typed amount to the server's answer. On every render
 * useRefund works out a plan from the order and the typed text, and the figures, labels and checks
 * all read from that plan. A successful refund reports the new order and closes the dialog. A
 * failed one keeps it open, brings in the latest order where it can and shows the reason in place.
 * The order is held as state for this purpose, as the one in the props may be outdated after a
 * failure.
 */
import { type FormEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Spinner } from '@/components/ui/Spinner'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { commerceApi, orderInError } from '@/elements/selling/commerceApi'
import { refusalIn } from '@/lib/api/ApiError'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatAmountForInput, formatMinorAmount } from '@/lib/money'
import { focusOrder } from '../orders/focusOrder'
import {
  describeAmountFault,
  describeEffect,
  isRefundPending,
  planRefund,
  refundErrorMessage,
  type RefundPlan,
} from './refundRules'

/**
 * Keyed by the plan's provider. A manual refund is only recorded, so its text tells the host to
 * return the money, and it serves buyers without an email address as well.
 */
const EXPLANATIONS = {
  stripe: text(
    'The money goes back through Stripe to the way the buyer paid, and they get an email saying how much. Stripe keeps its original processing fee.',
  ),
  paypal: text('The money goes back to the buyer’s PayPal account, and they get an email saying how much.'),
  manual: text('Studio records this refund. Return the money to the buyer yourself, the way they paid.'),
}

/** For buyers whose checkout asked for no email address. */
const EXPLANATIONS_WITHOUT_EMAIL = {
  stripe: text(
    'The money goes back through Stripe to the way the buyer paid. They left no email address, so Studio can’t tell them. Stripe keeps its original processing fee.',
  ),
  paypal: text(
    'The money goes back to the buyer’s PayPal account. They left no email address, so Studio can’t tell them.',
  ),
  manual: EXPLANATIONS.manual,
}

/**
 * Shows the sums of the order and a bar with two parts: what was refunded before and what this
 * refund would add.
 */
function Figures({ plan }: { plan: RefundPlan }) {
  const t = useTranslation()
  const { currency, totalMinor, refundedMinor, amountMinor, restMinor, isValid } = plan
  // Turns a sum into its share of the bar. Of 10000 paid, 2500 gives 25%. The share is capped at
  // 100%, and an order with a total of 0 gets 0% instead of a division by zero.
  const share = (minor: number) => ({
    width: `${totalMinor > 0 ? Math.min(100, (100 * minor) / totalMinor) : 0}%`,
  })
  // The last label depends on the plan: with a valid amount the rest is what remains after this
  // refund, otherwise what can still be refunded.
  const figures = [
    [t('Paid'), totalMinor],
    [t('Refunded'), refundedMinor],
    [isValid ? t('Left after this') : t('Left to refund'), restMinor],
  ] as const
  return (
    <div className="rounded-xl border bg-muted/40 p-4">
      <dl className="grid gap-1 sm:grid-cols-3 sm:gap-3">
        {figures.map(([label, minor]) => (
          <div key={label} className="flex justify-between gap-3 max-sm:items-baseline sm:flex-col sm:gap-0">
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="font-semibold tabular-nums wrap-anywhere sm:text-lg">
              {formatMinorAmount(minor, currency)}
            </dd>
          </div>
        ))}
      </dl>
      <div aria-hidden className="mt-3 flex h-2 overflow-hidden rounded-full bg-foreground/10">
        <span className="bg-muted-foreground" style={share(refundedMinor)} />
        <span
          className="bg-highlight transition-[width] motion-reduce:transition-none"
          style={share(amountMinor)}
        />
      </div>
    </div>
  )
}

interface AmountProps {
  plan: RefundPlan
  /**
   * The text exactly as entered. It stays text so that half-typed or unreadable input can remain
   * in the field while the plan judges it.
   */
  typed: string
  /**
   * Also true after a failed request, not only for a faulty amount.
   */
  isWrong: boolean
  isLocked: boolean
  fieldRef: RefObject<HTMLInputElement | null>
  onType: (typed: string) => void
}

function Amount({
  plan: { provider, currency, leftMinor },
  typed,
  isWrong,
  isLocked,
  fieldRef,
  onType,
}: AmountProps) {
  const t = useTranslation()
  const amount = formatMinorAmount(leftMinor, currency)
  // PayPal orders are refunded only in full, so the amount is shown as plain text. There is no
  // input in this case, and fieldRef stays null, which the focus handling in RefundDialog relies
  // on.
  if (provider === 'paypal') {
    return (
      <div>
        <p className="text-sm font-medium">{t('Amount to refund')}</p>
        <p className="text-2xl font-semibold tabular-nums">{amount}</p>
      </div>
    )
  }
  // Fills in everything that is left, written the way the field expects it and not as displayed
  // with its currency. It goes through onType like typing does, so an earlier error is cleared
  // too. Focus moves to the field, where the amount can still be changed.
  const takeAll = () => {
    onType(formatAmountForInput(leftMinor, currency))
    fieldRef.current?.focus()
  }
  return (
    <div className="flex flex-col items-start gap-2">
      <Label htmlFor="refund-amount">{t('Amount to refund')}</Label>
      <div className="relative w-full">
        <span className="pointer-events-none absolute inset-y-0 left-3 flex items-center text-sm text-muted-foreground">
          {currency}
        </span>
        <Input
          ref={fieldRef}
          id="refund-amount"
          inputMode="decimal"
          autoComplete="off"
          aria-describedby="refund-help"
          aria-invalid={isWrong}
          disabled={isLocked}
          className="h-11 pl-13 text-lg tabular-nums"
          value={typed}
          onChange={({ target }) => onType(target.value)}
        />
      </div>
      <Button type="button" variant="outline" size="sm" disabled={isLocked} onClick={takeAll}>
        {t('Everything left ({amount})', { amount })}
      </Button>
    </div>
  )
}

/**
 * Names the sum on the button, so the host sees what will happen before pressing it. Without a
 * valid amount there is no sum to name. A manual refund says "Record", because no money moves
 * through Studio.
 */
function submitLabel(t: Translate, { isValid, provider, amountMinor, currency }: RefundPlan): string {
  if (!isValid) return t('Refund')
  const amount = formatMinorAmount(amountMinor, currency)
  return provider === 'manual' ? t('Record {amount} refund', { amount }) : t('Refund {amount}', { amount })
}

export interface RefundDialogProps {
  order: CommerceOrder
  onOpenChange: (isOpen: boolean) => void
  /** Gets the order as the server last answered it; after a failure there may be none. */
  onDone: (order: CommerceOrder | null, outcome: { fromError: boolean }) => void
}

/**
 * Holds the state of one refund and the way it is sent. The dialog only draws what this returns.
 */
function useRefund({ order: opened, onOpenChange, onDone }: RefundDialogProps) {
  const t = useTranslation()
  // Starts as the order that was opened and is replaced in recover. Later changes to the prop do
  // not reach it.
  const [order, setOrder] = useState(opened)
  const [typed, setTyped] = useState('')
  // Derived anew on each render and never stored, so it cannot fall out of step with the order or
  // the text.
  const plan = planRefund(order, typed)
  const refundOnce = useSendOnce(
    'refund',
    (refund: { amountMinor: number; seenRefundedMinor: number }, headers) =>
      commerceApi.refundOrder(order._id, { ...refund, requestKey: headers['Idempotency-Key'] }),
    () => {},
  )

  // Brings the dialog up to date after a failure. It takes the order carried by the error, or else
  // asks the server for it, and if that fails too, the order on screen stays. It always ends by
  // throwing, hence the never: the caller gets past its catch only with a real answer.
  async function recover(failure: unknown): Promise<never> {
    const carried = orderInError(failure)
    const current =
      carried ??
      (await commerceApi.getOrder(order._id).then(
        ({ data }) => data,
        () => null,
      ))
    if (current) setOrder(current)
    // The amounts may have changed, so the host has to type it again.
    if (!carried || refusalIn(failure)?.code === 'REFUND_STALE') setTyped('')
    // Has to come before the throw, so the parent learns of the failure even though the dialog
    // stays open. It gets null if no order could be had.
    onDone(current, { fromError: true })
    throw new Error(refundErrorMessage(t, failure, plan.currency), { cause: failure })
  }

  // After a success the parent gets the new order before the dialog closes. When recover throws,
  // both calls are skipped.
  const { run, isBusy, error, clearError } = useAction(
    async () => {
      // The refunded sum that the host saw is sent with the amount, so the server can notice a
      // refund made in the meantime.
      const refund = { amountMinor: plan.amountMinor, seenRefundedMinor: plan.refundedMinor }
      const { data } = await refundOnce(refund).catch(recover)
      onDone(data, { fromError: false })
      onOpenChange(false)
    },
    { showsErrorInPlace: true },
  )

  return {
    order,
    plan,
    typed,
    error,
    isBusy,
    // Typing also clears the last error, which would otherwise hide the message about the new
    // amount.
    type: (entry: string) => {
      setTyped(entry)
      clearError()
    },
    submit: (event: FormEvent) => {
      event.preventDefault()
      // The disabled button is not the only guard: a form can be submitted in other ways, and an
      // invalid plan sends nothing here either.
      if (plan.isValid) void run()
    },
  }
}

/** Gives back some or all of an order's money. It is open while it is mounted. */
export function RefundDialog(props: RefundDialogProps) {
  const t = useTranslation()
  const { order, plan, typed, error, isBusy, type, submit } = useRefund(props)
  const { provider, isRefundable, isPartlyAtPayPal } = plan
  const fieldRef = useRef<HTMLInputElement>(null)
  const closeRef = useRef<HTMLButtonElement>(null)
  // Moves focus once a failed refund has settled. It waits for isBusy to end because the field and
  // the close button are disabled until then and could not take focus. Where there is no amount
  // field, as with PayPal, the close button gets it.
  useEffect(() => {
    if (error && !isBusy) (fieldRef.current ?? closeRef.current)?.focus()
  }, [error, isBusy])

  const explanations = order.customerEmail ? EXPLANATIONS : EXPLANATIONS_WITHOUT_EMAIL
  // Read from the order in state, so a failure that brings back a pending refund changes the
  // dialog at once.
  const isPending = isRefundPending(order)
  // The error of the last attempt goes before any fault in the amount, as only one message fits
  // below the field.
  const fault = error || describeAmountFault(t, plan)
  // A pending refund outranks both: the host is told to close the window and check, instead of
  // being led to try again.
  const warning = isPending ? t('Close this window and check the refund from the order.') : fault
  // Ignores every request to close while the refund is under way, including those that the dialog
  // itself raises, so its outcome is not missed.
  const close = () => isBusy || props.onOpenChange(false)
  return (
    <Dialog open onOpenChange={close}>
      <DialogContent
        className="sm:max-w-md"
        onCloseAutoFocus={(event) => {
          // Stops the dialog from returning focus in its own way, so that focusOrder can place it
          // on the order instead.
          event.preventDefault()
          focusOrder(order._id)
        }}
      >
        <form onSubmit={submit} className="flex flex-col gap-4">
          <DialogHeader>
            <DialogTitle>
              {t('Refund order {orderNumber}', { orderNumber: order.orderNumber ?? '' })}
            </DialogTitle>
            <DialogDescription>{order.customerName || order.customerEmail}</DialogDescription>
          </DialogHeader>
          {!isPartlyAtPayPal && <Figures plan={plan} />}
          {isRefundable && (
            <Amount
              plan={plan}
              typed={typed}
              isWrong={fault !== ''}
              isLocked={isBusy}
              fieldRef={fieldRef}
              onType={type}
            />
          )}
          {provider === 'paypal' && plan.leftMinor > 0 && !isPending && !error && (
            <Alert severity="info" role="note">
              {isPartlyAtPayPal
                ? t(
                    'Part of this PayPal payment is already refunded. Refund the rest in your PayPal account; Studio refunds PayPal orders only in full for now.',
                  )
                : t(
                    'Studio refunds PayPal payments in full. To give back only part of it, refund that amount in your PayPal account.',
                  )}
            </Alert>
          )}
          <p
            id="refund-help"
            role={warning ? 'alert' : 'status'}
            className={cn('min-h-10 text-sm', warning && (isPending ? 'text-warning' : 'text-destructive'))}
          >
            {warning || describeEffect(t, plan)}
          </p>
          {isRefundable && (
            <p className="border-t pt-4 text-xs text-muted-foreground">{`${t(explanations[provider])} ${t('A refund cannot be undone.')}`}</p>
          )}
          <DialogFooter>
            <Button ref={closeRef} type="button" variant="outline" disabled={isBusy} onClick={close}>
              {isRefundable ? t('Cancel') : t('Done')}
            </Button>
            {isRefundable && (
              <Button
                type="submit"
                variant="destructive"
                aria-busy={isBusy}
                disabled={!plan.isValid || isBusy}
              >
                {isBusy && <Spinner />}
                {isBusy ? t('Refunding…') : submitLabel(t, plan)}
              </Button>
            )}
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
