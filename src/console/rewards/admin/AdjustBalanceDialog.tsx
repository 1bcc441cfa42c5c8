/*
 * Lets an admin change one user's digital rewards by a signed amount. The amount is kept as typed
 * text and read into a number on every render, so the field, the two sign buttons and the submit
 * all work from the same text. Submitting runs adjust through useAction: it checks the amount
 * first, then the reason, and only then calls send. A failed check or a failed send leaves adjust
 * as a thrown Error, while success shows the message and closes the dialog.
 */
import { Minus, Plus } from 'lucide-react'
import { useState } from 'react'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { parseDecimal } from '@/lib/money'
import { formatTokenAmount } from '../rewardAmounts'
import type { RewardsUser } from './rewardsAdminApi'

export interface AdjustBalanceDialogProps {
  user: RewardsUser
  /**
   * The balance before the change, for display. What goes out through send is the difference, not
   * a new balance.
   */
  available: number
  send: (adjustment: { userId: string; amount: number; reason: string }) => Promise<unknown>
  onClose: () => void
}

/** Credits or debits one user's digital rewards, for a stated reason. */
export function AdjustBalanceDialog({ user, available, send, onClose }: AdjustBalanceDialogProps) {
  const t = useTranslation()
  const [typedAmount, setAmount] = useState('')
  const [reason, setReason] = useState('')
  // Text that can't be read as a number counts as 0, which adjust refuses. An empty field
  // therefore needs no check of its own.
  const amount = parseDecimal(typedAmount) || 0
  const adjust = async () => {
    if (amount === 0) throw new Error(text('Please enter a valid amount'))
    // The trim serves this check alone, so that blanks don't pass as a reason. The reason is sent
    // as it was typed.
    if (!reason.trim()) throw new Error(text('Please provide a reason'))
    // The catch hangs on send alone, so the two messages above reach the user without the
    // "Adjustment failed" prefix. The first error is kept as the cause.
    await send({ userId: user.id, amount, reason }).catch((cause: unknown) => {
      const error = describeFailure(t, cause, t('unknown error'))
      throw new Error(t('Adjustment failed: {error}', { error }), { cause })
    })
  }
  const apply = useAction(adjust, { done: t('Digital reward adjustment applied'), onDone: onClose })
  // Each button rewrites the text with the sign forced, whatever sign it had. With 12.5 typed,
  // Debit puts -12.5 in the field, a second Debit leaves it so, and Credit turns it back to 12.5.
  const signs = [
    { label: t('Credit'), Icon: Plus, signed: Math.abs(amount) },
    { label: t('Debit'), Icon: Minus, signed: -Math.abs(amount) },
  ]
  // While the request is running, isBusy cuts the expression short and a wish to close is ignored,
  // so the outcome still finds the dialog open.
  return (
    <Dialog open onOpenChange={() => apply.isBusy || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle className="pr-8">{t('Adjust Digital Rewards Balance')}</DialogTitle>
        <div className="rounded-xl border bg-foreground/3 p-4 text-sm">
          <p className="text-xs text-muted-foreground">{t('User')}</p>
          <p className="font-semibold wrap-anywhere">{user.label}</p>
          <p className="text-muted-foreground">
            {t('Current Balance: {value} digital rewards', { value: formatTokenAmount(available) })}
          </p>
        </div>
        <form
          noValidate
          className="flex flex-col gap-5"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault()
            void apply.run()
          }}
        >
          <Field label={t('Adjustment Amount')} help={t('Use + for credits, - for debits')}>
            {(field) => (
              <div className="flex gap-2">
                <Input
                  {...field}
                  inputMode="decimal"
                  placeholder="0.00"
                  value={typedAmount}
                  onChange={({ target }) => setAmount(target.value)}
                />
                {signs.map(({ label, Icon, signed }) => (
                  <Button
                    key={label}
                    type="button"
                    variant="outline"
                    size="icon"
                    aria-label={label}
                    onClick={() => setAmount(String(signed))}
                  >
                    <Icon aria-hidden />
                  </Button>
                ))}
              </div>
            )}
          </Field>
          <TextField
            label={t('Reason')}
            help={t('They read your reason.')}
            maxLength={500}
            placeholder={t('Why are you making this adjustment?')}
            value={reason}
            onChange={setReason}
          />
          <DialogFooter>
            <Button type="submit" disabled={apply.isBusy}>
              {apply.isBusy ? t('Processing...') : t('Apply Adjustment')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
