/*
 * Shows a form for tipping the host whose final button only brings up an error toast. Quick
 * buttons and the free field write to the same amount, and that amount decides which effects are
 * highlighted and whether the button can be pressed. Nothing is sent from here, and the parent is
 * called only to close the dialog.
 */
import { Crown, Heart, PartyPopper, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { TextField } from '@/components/ui/TextField'
import { AmountField } from '@/elements/selling/AmountField'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'

/**
 * Whole US dollars, offered as buttons. A button looks pressed when its value equals the amount,
 * even if that was typed into the field.
 */
const QUICK_AMOUNTS = [1, 5, 10, 25, 50]

/**
 * `threshold` is the smallest amount in dollars that lights an effect up. An amount of 10
 * highlights Hearts (1) and Sparkles (5), but not Confetti (25) or Spotlight (50). The labels
 * serve as keys and must stay unique.
 */
const TIP_EFFECTS = [
  { label: 'Hearts', Icon: Heart, color: 'text-pink-400', threshold: 1 },
  { label: 'Sparkles', Icon: Sparkles, color: 'text-amber-400', threshold: 5 },
  { label: 'Confetti', Icon: PartyPopper, color: 'text-violet-400', threshold: 25 },
  { label: 'Spotlight', Icon: Crown, color: 'text-emerald-400', threshold: 50 },
]

interface SendTipProps {
  isOpen: boolean
  /**
   * "Host" stands in when no name is given.
   */
  hostName?: string
  onClose: () => void
}

/** The tip dialog. No processor takes tips, so it refuses each one and says so. It is in English in every locale. */
export default function SendTipModal({ isOpen, hostName = 'Host', onClose }: SendTipProps) {
  // Zero means that nothing has been chosen: no quick button is pressed, no effect is lit and the
  // last button stays disabled. The state sits outside the dialog's content, so it survives
  // closing for as long as the parent keeps this component mounted.
  const [amount, setAmount] = useState(0)
  // Lives only in this component, limited to 100 characters by the field; the toast does not make
  // use of it.
  const [message, setMessage] = useState('')
  // The dialog's open state belongs to the parent, so a request to change it while open can only
  // mean closing, and onClose is passed on directly. `lang` marks the content as English, so that
  // screen readers pronounce it rightly on a page in another language. The free field may report
  // an empty or unusable value, which `typed || 0` turns into 0. The last button needs at least 1,
  // so 0.5 leaves it disabled.
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent lang="en" className="max-w-md" overlayClassName="bg-black/60 dark:bg-black/60">
        <DialogHeader>
          <div className="flex items-center gap-2">
            <DialogTitle>Send a Tip</DialogTitle>
            <Badge
              variant="warning"
              title="Tips require a connected payment processor before money can be collected."
            >
              Unavailable
            </Badge>
          </div>
          <DialogDescription>to {hostName}</DialogDescription>
        </DialogHeader>
        <Alert severity="warning" title="Tipping is not connected to payments yet.">
          No money will be collected and no paid effects will run until Stripe tipping is wired.
        </Alert>
        <fieldset className="grid grid-cols-5 gap-2">
          <legend className="mb-2 text-sm font-medium">Quick Amount</legend>
          {QUICK_AMOUNTS.map((quick) => (
            <Button
              key={quick}
              variant={quick === amount ? 'default' : 'outline'}
              aria-pressed={quick === amount}
              onClick={() => setAmount(quick)}
            >
              ${quick}
            </Button>
          ))}
        </fieldset>
        <AmountField
          label="Custom Amount"
          currency="USD"
          placeholder="Enter amount"
          value={amount}
          onChange={(typed) => setAmount(typed || 0)}
        />
        <section className="grid grid-cols-2 gap-2 text-sm">
          <h3 className="col-span-2 font-medium">Effects available after payment setup</h3>
          {TIP_EFFECTS.map(({ label, Icon, color, threshold }) => (
            <p
              key={label}
              className={cn(
                'flex items-center gap-2 rounded-lg border px-3 py-2',
                amount >= threshold ? 'bg-primary/15' : 'opacity-60',
              )}
            >
              <Icon aria-hidden className={cn('size-4', color)} />
              <span className="flex-1">{label}</span>${threshold}+
            </p>
          ))}
        </section>
        <TextField
          label="Add a Message (Optional)"
          placeholder="Say something nice..."
          maxLength={100}
          value={message}
          onChange={setMessage}
        />
        <Button
          size="lg"
          disabled={amount < 1}
          onClick={() =>
            toast.error('Tipping requires a connected Stripe processor and is currently unavailable.')
          }
        >
          Tips Unavailable
        </Button>
        <p className="-mt-2 text-center text-xs text-muted-foreground">
          Payment processor setup is required before tips can be sent.
        </p>
      </DialogContent>
    </Dialog>
  )
}
