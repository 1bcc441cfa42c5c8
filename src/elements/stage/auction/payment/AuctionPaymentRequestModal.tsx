/*
 * Shows the winner of a lot a form for contact details and, if the item ships, an address, then
 * sends them to the room as a payment request. What is typed goes both into component state and
 * into a map that outlives the component, so a reopened dialog starts where it was left.
 * Submitting checks the answers, opens a tab, asks the room, and then either leads that tab to the
 * payment page or closes it. After success the form gives way to a closing message that depends on
 * whether there is a payment page.
 */
import { ExternalLink } from 'lucide-react'
import { useState } from 'react'
import type { BidderView, WonLot } from '@protocol/room/auctions'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { safeLink } from '@/lib/safety/safeLink'
import { isUsableEmail } from '../../../records/selling/paymentMethods'
import {
  closeCheckoutPlaceholderTab,
  navigateCheckoutTab,
  openCheckoutPlaceholderTab,
} from '../../../selling/checkoutTab'
import type { AuctionBidding } from '../AuctionBidding'

type FieldName = 'name' | 'email' | 'line1' | 'line2' | 'city' | 'state' | 'postal_code'

/**
 * One field of the form. `name` is at once the key in the answers, the name attribute of the input
 * and the handle by which a wrong field is found for focus, so the three must stay equal.
 */
interface Question {
  name: FieldName
  label: string
  autoComplete: string
  isOptional?: true
  isNarrow?: true
}

const CONTACT: readonly Question[] = [
  { name: 'name', label: text('Full name'), autoComplete: 'name' },
  { name: 'email', label: text('Email'), autoComplete: 'email' },
]
const ADDRESS: readonly Question[] = [
  { name: 'line1', label: text('Street address'), autoComplete: 'address-line1' },
  {
    name: 'line2',
    label: text('Apartment or suite (optional)'),
    autoComplete: 'address-line2',
    isOptional: true,
  },
  { name: 'city', label: text('City'), autoComplete: 'address-level2' },
  { name: 'state', label: text('State'), autoComplete: 'address-level1', isOptional: true, isNarrow: true },
  { name: 'postal_code', label: text('Postal code'), autoComplete: 'postal-code', isNarrow: true },
]

type Answers = Record<FieldName, string>

/** What winners have typed, by lot: the dialog closes when the next lot goes into the same element. */
const typedAnswers = new Map<string, Answers>()

/**
 * Gives the message for a wrong answer, or a falsy value if the answer will do. Spaces alone count
 * as blank, and the blank check comes first, so an empty email is reported as missing and not as
 * invalid.
 */
function faultOf({ name, isOptional }: Question, answer: string): string {
  if (!answer.trim()) return isOptional ? '' : text('This field is required')
  return name === 'email' && !isUsableEmail(answer.trim()) ? text('Please enter a valid email') : ''
}

interface RequestProps {
  lot: WonLot
  bidding: AuctionBidding
  standing: BidderView
  email: string
  onClose: () => void
}

/** What the winner reads once the request is stored. */
function Requested({ payPage, onClose }: { payPage: string | null; onClose: () => void }) {
  const t = useTranslation()
  return (
    <>
      <Alert severity="info">
        {payPage
          ? t('Finish paying on the payment page. Your payment is pending until it is confirmed.')
          : t('The host has your details and will contact you about the payment.')}
      </Alert>
      {payPage && (
        <Button asChild>
          <a href={payPage} target="_blank" rel="noopener noreferrer">
            {t('Open the payment page')}
            <ExternalLink aria-hidden />
          </a>
        </Button>
      )}
      <Button variant="outline" onClick={onClose}>
        {t('Done')}
      </Button>
    </>
  )
}

/** Asks the winner who they are and where the item goes, and leads them to the payment page. */
export function AuctionPaymentRequestModal({ lot, bidding, standing, email, onClose }: RequestProps) {
  const t = useTranslation()
  const { payment, own } = standing
  // Earlier typing wins over stored data. Otherwise blanks come first, so that each input has a
  // string even without a stored address; then the stored address; then name and email, which
  // stand last so that the winner's name beats a name within the address.
  const [answers, setAnswers] = useState<Answers>(
    () =>
      typedAnswers.get(lot.sessionId) ?? {
        line1: '',
        line2: '',
        city: '',
        state: '',
        postal_code: '',
        ...payment?.shipping_address,
        name: payment?.winner_name ?? own.user_name,
        email: payment?.winner_email ?? email,
      },
  )
  const [wasTried, setTried] = useState(false)
  const [requested, setRequested] = useState<{ payPage: string | null } | null>(null)
  // Validation and rendering both walk this list, so an address that is not asked for can't block
  // the submit.
  const questions = lot.needsAddress ? [...CONTACT, ...ADDRESS] : CONTACT

  // Both stores must change together: the state redraws the input, the map brings the text back
  // after the dialog has been closed.
  function answer(name: FieldName, typed: string) {
    const changed = { ...answers, [name]: typed }
    typedAnswers.set(lot.sessionId, changed)
    setAnswers(changed)
  }

  async function submitAuctionPaymentRequest(form: HTMLFormElement) {
    setTried(true)
    // Finds the first wrong field in the order on screen and puts the focus there; nothing is sent
    // and no tab is opened.
    const wrong = questions.find((question) => faultOf(question, answers[question.name]))
    if (wrong) return form.querySelector<HTMLElement>(`[name=${wrong.name}]`)?.focus()
    // The tab has to open before the first await, while the browser still counts the submit as a
    // user gesture. Opened after the answer, it could be stopped as a pop-up.
    const tab = openCheckoutPlaceholderTab()
    // The email travels beside the address, not within it. The name stays in the address and is
    // also sent on its own.
    const { email: typedEmail, ...address } = answers
    const request = { name: address.name, email: typedEmail, address }
    const { ok, checkoutUrl } = await bidding.ask('auction:request-payment', request)
    const payPage = safeLink(checkoutUrl)
    // The tab is dealt with before a failure is thrown, so a refused request leaves no empty tab
    // behind.
    if (payPage) navigateCheckoutTab(tab, payPage)
    else closeCheckoutPlaceholderTab(tab)
    if (!ok) throw new Error(text('Payment request failed. Please try again.'))
    // Reached only on success: after a failure the typed answers stay for the next try.
    typedAnswers.delete(lot.sessionId)
    setRequested({ payPage })
  }
  // The thrown text comes back as `error` and is shown in the form above the button.
  const { run, isBusy, error } = useAction(submitAuctionPaymentRequest, { showsErrorInPlace: true })

  // A payment that is completed or refunded while the dialog is up closes it, whatever step the
  // winner is at.
  const isSettled = payment?.status === 'completed' || payment?.status === 'refunded'
  return (
    <TitledDialog
      isOpen={!isSettled}
      title={t('Complete Payment')}
      description={t('You won {item}!', { item: lot.item })}
      onClose={onClose}
      className="max-w-md"
    >
      <p className="flex items-baseline justify-between rounded-xl border bg-muted/40 px-4 py-3 text-sm">
        {t('Total')}
        <strong className="text-xl font-semibold tabular-nums">{formatMoney(lot.price)}</strong>
      </p>
      {requested ? (
        <Requested payPage={requested.payPage} onClose={onClose} />
      ) : (
        <form
          noValidate
          className="grid grid-cols-2 gap-3"
          onSubmit={(event) => {
            event.preventDefault()
            void run(event.currentTarget)
          }}
        >
          {questions.map((question) => {
            const { name, label, autoComplete, isNarrow } = question
            // No fault shows before the first submit. From then on each keystroke checks again, so
            // a message goes away as soon as its field is right.
            const fault = wasTried && faultOf(question, answers[name])
            return (
              <TextField
                key={name}
                label={t(label)}
                error={fault && t(fault)}
                className={cn(!isNarrow && 'col-span-2')}
                {...{ name, autoComplete }}
                type={name === 'email' ? 'email' : 'text'}
                maxLength={200}
                value={answers[name]}
                onChange={(typed) => answer(name, typed)}
              />
            )
          })}
          {error && <Alert className="col-span-2">{error}</Alert>}
          <Button type="submit" size="lg" className="col-span-2 mt-1" disabled={isBusy} aria-busy={isBusy}>
            {isBusy && <Spinner />}
            {t('Continue to payment')}
          </Button>
        </form>
      )}
    </TitledDialog>
  )
}
