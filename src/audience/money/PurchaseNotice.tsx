/*
 * Tells the host about sales, unpaid orders, tips and actions that could not run. PurchaseNotice
 * shows one notification as a card, and FoldedPurchases sums up several in a single button. Both
 * get icon, title and sentence from describe, which picks them by the notification's type, while
 * describeAmount words the sum for the card. Neither component owns the list: closing and
 * unfolding are reported to the parent through callbacks.
 */
import { ChevronDown, Coins, ShoppingBag, TriangleAlert, X } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { readOutWhenShown } from '@/lib/platform/readOut'

/**
 * Limits the reasons listed on a card; the badge still counts all failures.
 */
const SHOWN_FAILURES = 2
/**
 * Must match the duration-200 class on the card. If it were shorter, the card would vanish in the
 * middle of its transition.
 */
const LEAVE_MS = 200

/** What the host is told of a purchase, an order that is yet to be paid to them, a tip, or an action that could not run. */
export interface PurchaseNotification {
  id: string
  /** "tip", "unpaid", "automation_unavailable"; any other is a purchase. */
  type?: string
  customer?: string
  product?: string
  /**
   * The sum for every type except a tip, which uses `amount`.
   */
  total?: number
  currency?: string
  /** These two for a tip. */
  amount?: number
  message?: string
  /**
   * `label` is a text to translate, and `type` is shown when it is missing. `vars` fills the
   * placeholders of `message`.
   */
  failures?: readonly { type: string; label?: string; message: string; vars?: Record<string, string> }[]
}

/**
 * Chooses the wording by type. Unknown and missing types fall through to the purchase at the end,
 * so a new type that needs other words must be handled before it. The title also serves
 * FoldedPurchases as the mark of a kind, so kinds that must be told apart need different titles.
 */
function describe(t: Translate, { type, customer = '', product = '', message }: PurchaseNotification) {
  if (type === 'automation_unavailable') {
    // The buyer's name defaults to an empty string, which selects the sentence that does without
    // it.
    const sentence = customer
      ? t('Post-purchase automation for {customer} needs attention.', { customer })
      : t('Post-purchase automation for this buyer needs attention.')
    return { Icon: TriangleAlert, title: t('Automation needs setup'), sentence }
  }
  if (type === 'tip') {
    // The viewer's words are quoted only if there are some; an empty message gives the short
    // sentence.
    const sentence = message ? t('A viewer sent a tip: “{message}”', { message }) : t('A viewer sent a tip')
    return { Icon: Coins, title: t('New Tip!'), sentence }
  }
  if (type === 'unpaid')
    return {
      Icon: ShoppingBag,
      title: t('New order'),
      sentence: t(
        '{customer} has ordered {product}. Make sure that they know how to pay you, and mark it as paid once the money is there, under Monetize → Orders in your dashboard.',
        {
          customer,
          product,
        },
      ),
    }
  return {
    Icon: ShoppingBag,
    title: t('New Purchase!'),
    sentence: t('{customer} just bought {product}', { customer, product }),
  }
}

function describeAmount(t: Translate, purchase: PurchaseNotification): string {
  const isTip = purchase.type === 'tip'
  // A missing sum becomes NaN, so one check below covers both missing and unusable numbers.
  const sum = (isTip ? purchase.amount : purchase.total) ?? NaN
  // Zero is finite and shown as an amount. A purchase without a total gets this text in place of a
  // price.
  if (!Number.isFinite(sum)) return t('Configuration required')
  const amount = formatMoney(sum, purchase.currency)
  return isTip ? t('Tip: {amount}', { amount }) : t('Total: {amount}', { amount })
}

/** Several notices in one line, until the host unfolds them. */
export function FoldedPurchases({
  notices,
  isSmall,
  isUnfolded,
  onUnfold,
}: {
  /**
   * Ordered from oldest to newest; the last one lends its icon and, if all are alike, its title.
   */
  notices: readonly PurchaseNotification[]
  /** Shows no text once the notices have been read, because they cover the slides. */
  isSmall: boolean
  isUnfolded: boolean
  /**
   * Receives the state that is wanted next, not the present one.
   */
  onUnfold: (isUnfolded: boolean) => void
}) {
  const t = useTranslation()
  const described = notices.map((notice) => describe(t, notice))
  const newest = described.at(-1)
  // An empty list has no last entry, and then nothing is rendered.
  if (!newest) return null
  const { Icon } = newest
  // Orders that are not paid yet must not be counted as purchases.
  const isOfOneKind = described.every(({ title }) => title === newest.title)
  // Three purchases show "New Purchase!" with a badge of 3, while two purchases and a tip show the
  // general title with the same badge. A single notice has no badge. When small, the title is
  // hidden from sight but stays readable for screen readers.
  return (
    <button
      type="button"
      aria-expanded={isUnfolded}
      className="focus-ring pointer-events-auto flex h-9 shrink-0 items-center gap-2 rounded-full border bg-popover px-3 text-sm text-popover-foreground shadow-float pointer-coarse:h-11"
      onClick={() => onUnfold(!isUnfolded)}
    >
      <Icon aria-hidden className="size-4 text-success" />
      <span className={isSmall ? 'sr-only' : 'font-medium'}>
        {isOfOneKind ? newest.title : t('News of your sales')}
      </span>
      {notices.length > 1 && <Badge variant="success">{notices.length}</Badge>}
      <ChevronDown aria-hidden className={cn('size-4 text-muted-foreground', isUnfolded && 'rotate-180')} />
    </button>
  )
}

/** One such notice. It stays until the host closes it. */
export function PurchaseNotice({
  purchase,
  onDismiss,
}: {
  purchase: PurchaseNotification
  onDismiss: () => void
}) {
  const t = useTranslation()
  const [isLeaving, setLeaving] = useState(false)
  const { Icon, title, sentence } = describe(t, purchase)
  const isWarning = purchase.type === 'automation_unavailable'
  const isUnpaid = purchase.type === 'unpaid'
  const failures = purchase.failures ?? []
  const count = failures.length
  // Counts all failures: with five of them the card lists two reasons and the badge says "5
  // actions unavailable". One has a sentence of its own because the plural would read wrongly.
  const unavailable = count === 1 ? t('1 action unavailable') : t('{count} actions unavailable', { count })
  // Only "unpaid" counts as not paid, so tips are shown as paid too. A warning shows the number of
  // failures instead.
  const payment = isUnpaid ? t('Not paid yet') : t('Paid')
  function leave() {
    // Makes the card inert, which starts the fading styles and also keeps a second click from
    // dismissing it twice.
    setLeaving(true)
    // The parent hears of it only after the transition, because it would otherwise take the card
    // away at once.
    setTimeout(onDismiss, LEAVE_MS)
  }
  // The reasons are keyed by their position, as two failures may share a type.
  return (
    <div
      ref={readOutWhenShown}
      role="status"
      data-studio-top-notice=""
      inert={isLeaving}
      className={cn(
        'pointer-events-auto flex min-h-25 w-md max-w-full shrink-0 gap-3 rounded-2xl border bg-popover bg-linear-to-br p-3 text-popover-foreground shadow-float',
        'duration-200 inert:translate-x-8 inert:opacity-0 motion-safe:transition starting:translate-x-5 starting:-translate-y-5 starting:opacity-0',
        isWarning
          ? 'border-warning/40 from-amber-500/20 to-orange-500/10'
          : 'border-success/40 from-success/20',
      )}
    >
      <span
        className={cn(
          'grid size-10 shrink-0 place-items-center rounded-xl',
          isWarning ? 'bg-warning/20 text-warning' : 'bg-success/20 text-success',
        )}
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-0.5 text-sm wrap-anywhere">
        <p className="font-semibold">{title}</p>
        <p className="line-clamp-5">{sentence}</p>
        {failures.slice(0, SHOWN_FAILURES).map(({ type, label, message, vars }, index) => (
          <p key={index} className="text-xs text-muted-foreground">
            {t('{action}: {reason}', { action: label ? t(label) : type, reason: t(message, vars) })}
          </p>
        ))}
        <p className="mt-auto flex items-center gap-2 pt-1 font-semibold tabular-nums">
          <span>{describeAmount(t, purchase)}</span>
          <Badge variant={isWarning || isUnpaid ? 'warning' : 'success'}>
            {isWarning ? unavailable : payment}
          </Badge>
        </p>
      </div>
      <Button variant="ghost" size="icon" aria-label={t('Dismiss')} className="-mt-1 -mr-1" onClick={leave}>
        <X aria-hidden />
      </Button>
    </div>
  )
}
