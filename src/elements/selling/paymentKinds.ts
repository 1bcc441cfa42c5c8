import { CreditCard, HandCoins, type LucideIcon, Wallet } from 'lucide-react'
import { text } from '@/lib/language/translate'

interface PaymentKind {
  icon: LucideIcon
  name: string
  /** For the host who sets it up. */
  description: string
  /** What the buyer reads in place of name and description. */
  choice: string
  hint: string
}

/** The ways to pay, by the `type` of a method. */
export const PAYMENT_KINDS: ReadonlyMap<string, PaymentKind> = new Map([
  [
    'stripe',
    {
      icon: CreditCard,
      name: 'Stripe',
      description: text('Cards, paid into your connected Stripe account'),
      choice: text('Card'),
      hint: text('Pay on a secure page in a new tab'),
    },
  ],
  [
    'paypal',
    {
      icon: Wallet,
      name: 'PayPal',
      description: text('Buyers pay your PayPal account'),
      choice: 'PayPal',
      hint: text('Pay on a secure page in a new tab'),
    },
  ],
  [
    'manual',
    {
      icon: HandCoins,
      name: text('Manual payment'),
      description: text('You collect the money and mark the order as paid'),
      choice: text('Pay the host directly'),
      hint: text('The host confirms your order once you have paid'),
    },
  ],
])
