/*
 * Draws the frame around a checkout and picks the body for the step that its buyer is at. The
 * title and branding come from the offer in the cart's live state, the step and the placed order
 * from the checkout's own live state. A change there swaps the body and moves the progress bar, as
 * the panel keeps no state itself. The step components are handed the same checkout object and act
 * on it directly; only the way back to the session goes through as a callback, to the
 * confirmation.
 */
import { ShoppingBag, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { panelTheme } from '../../panelTheme'
import type { Checkout } from '../Checkout'
import { CartStep } from './CartStep'
import { ConfirmationStep } from './ConfirmationStep'
import { DetailsStep } from './DetailsStep'

/**
 * The order is that of the progress bar, which fills each segment up to the index of the current
 * step. At 'details' the index is 1, so segments 0 and 1 are filled and the third stays pale. A
 * step that is not listed has index -1 and fills none.
 */
const STEPS = ['cart', 'details', 'confirmation']

interface CheckoutPanelProps {
  checkout: Checkout
  /**
   * Without it the header has no close button.
   */
  onClose?: () => void
  /** Leads a buyer back to the session. Missing if it is over, or if closing the checkout ends it for everybody. */
  onContinue?: () => void
}

/** The frame of a checkout, with the step that its buyer is at. */
export function CheckoutPanel({ checkout, onClose, onContinue }: CheckoutPanelProps) {
  const t = useTranslation()
  const { name, branding } = useLive(checkout.cart.state, ({ offer }) => offer).checkout
  // The order may be missing, so the confirmation body is drawn only when both its step and an
  // order are there.
  const { step, order } = useLive(checkout.state)
  const theme = panelTheme(branding)
  // A falsy result puts the bag icon in the image's place, so the header keeps its shape without a
  // logo.
  const logo = safeLink(branding.logo)
  return (
    <div className="absolute inset-0 flex items-end justify-end p-2 [container-type:size] sm:items-center sm:p-4 [[data-shows-content]~*_&]:items-end [@media(max-height:479px)]:p-2">
      <section
        aria-label={t('Checkout')}
        style={theme.style}
        className={cn(
          theme.name,
          'pointer-events-auto flex max-h-full w-full flex-col overflow-hidden rounded-2xl border bg-background text-foreground shadow-float motion-safe:animate-rise @xl:max-w-100',
          // In a window that is enlarged four times, the buttons would be cut off.
          '[@container(height<10rem)]:block [@container(height<10rem)]:overflow-y-auto',
        )}
      >
        {/* On a phone held sideways the products need almost all of the height. */}
        <header className="flex items-center gap-3 p-4 pb-3 [@container(height<24rem)]:py-1">
          {logo ? (
            <img
              src={logo}
              alt=""
              className="h-10 max-w-24 shrink-0 rounded-lg object-contain [@container(height<24rem)]:h-7"
            />
          ) : (
            <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary text-primary-foreground [@container(height<24rem)]:size-7">
              <ShoppingBag aria-hidden className="size-5" />
            </span>
          )}
          <div className="min-w-0 flex-1">
            <h2 className="truncate font-semibold tracking-tight">{name}</h2>
            <p className="truncate text-xs text-muted-foreground [@container(height<24rem)]:hidden">
              {branding.companyName || t('Checkout')}
            </p>
          </div>
          {onClose && (
            <Button variant="ghost" size="icon" aria-label={t('Close checkout')} onClick={onClose}>
              <X aria-hidden />
            </Button>
          )}
        </header>
        <div aria-hidden className="flex gap-1 px-4">
          {STEPS.map((one, index) => (
            <span
              key={one}
              className={cn(
                'h-1 flex-1 rounded-full transition-colors',
                index <= STEPS.indexOf(step) ? 'bg-primary' : 'bg-foreground/10',
              )}
            />
          ))}
        </div>
        {step === 'cart' && <CartStep checkout={checkout} />}
        {step === 'details' && <DetailsStep checkout={checkout} />}
        {step === 'confirmation' && order && <ConfirmationStep {...{ checkout, order, onContinue }} />}
      </section>
    </div>
  )
}
