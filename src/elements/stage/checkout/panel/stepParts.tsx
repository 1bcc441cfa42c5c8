import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { type RawErrorMessage, translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import type { Checkout } from '../Checkout'
import { describeHandOff } from '../checkoutToasts'
import type { HandOff } from '../PlacedOrder'

/** The body scrolls. The footer stays, unless a phone's keyboard needs its room. */
export function Step({ footer, children }: { footer: ReactNode; children: ReactNode }) {
  return (
    <>
      <div className="peer flex min-h-0 flex-col gap-4 overflow-y-auto overscroll-contain p-4 [@container(height<24rem)]:py-2">
        {children}
      </div>
      <footer className="flex shrink-0 flex-col gap-3 border-t bg-card p-4 empty:hidden [@media(max-height:279px)]:peer-has-[input:focus]:hidden [@container(height<24rem)]:flex-row [@container(height<24rem)]:flex-wrap [@container(height<24rem)]:items-center [@container(height<24rem)]:py-2 [@container(height<24rem)]:*:grow">
        {footer}
      </footer>
    </>
  )
}

/** Shows an error; nothing without one. */
export function Failure({ error, action }: { error: RawErrorMessage; action?: ReactNode }) {
  const t = useTranslation()
  if (!error) return null
  return (
    <Alert action={action}>
      {translateErrorMessage(t, error) || t('Something went wrong. Please try again.')}
    </Alert>
  )
}

interface HandOffNoticeProps {
  checkout: Checkout
  handOff: HandOff
  /** The page was closed without a payment. */
  isAbandoned?: boolean
}

/** Says where the buyer pays, with a button that opens the payment page again. */
export function HandOffNotice({ checkout, handOff, isAbandoned }: HandOffNoticeProps) {
  const t = useTranslation()
  const { where, action } = describeHandOff(handOff)
  return (
    <div className="flex flex-col gap-3 rounded-xl border bg-card p-3 text-center text-sm">
      <p role="status">{isAbandoned ? t('The checkout tab was closed before you paid.') : where}</p>
      {handOff.tab ? (
        <Button type="button" variant={isAbandoned ? 'default' : 'outline'} onClick={() => checkout.reopen()}>
          {action}
          <ExternalLink aria-hidden />
        </Button>
      ) : (
        // Browsers inside other apps open no window for a script, however often it asks, but they follow links.
        <Button asChild variant={handOff.opened ? 'outline' : 'default'}>
          <a
            href={handOff.url}
            target="_blank"
            rel="noopener noreferrer"
            onClick={() => checkout.openedByLink()}
          >
            {action}
            <ExternalLink aria-hidden />
          </a>
        </Button>
      )}
    </div>
  )
}

interface ChoiceProps {
  group: string
  isChosen: boolean
  onChoose: () => void
  children: ReactNode
}

/** One of a few choices, as a row. */
export function Choice({ group, isChosen, onChoose, children }: ChoiceProps) {
  return (
    <label className="flex min-h-11 cursor-pointer items-center gap-3 rounded-xl border px-3 py-2 text-sm transition-colors hover:bg-accent/50 has-checked:border-primary has-checked:bg-primary/10">
      <input
        type="radio"
        name={group}
        checked={isChosen}
        onChange={onChoose}
        className="size-4 shrink-0 accent-primary"
      />
      {children}
    </label>
  )
}
