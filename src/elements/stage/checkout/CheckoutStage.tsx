import { ShoppingBag } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { foldedElements } from '../../layer/dismissals'
import { type ElementRendererProps, type ElementStage, isForGuest } from '../../layer/ElementStage'
import { StageInsets } from '../../layer/StageInsets'
import { useHeldElement } from '../../layer/useHeldElement'
import { readCheckout } from '../../records/selling/checkout'
import type { CheckoutOffer } from './Cart'
import { Checkout } from './Checkout'
import { openOrderMemory } from './orderMemory'
import { CheckoutPanel } from './panel/CheckoutPanel'
import { checkouts, unfinishedCheckout } from './unfinishedCheckout'

/** Each session has checkouts of its own: in a tab that stays open, the next one must not begin with an old order. */
function checkoutFor(offer: CheckoutOffer, { person }: ElementStage, sessionId: string): Checkout {
  if (!offer.sale || !person) return new Checkout(offer)
  const key = `${person.participantId} ${offer.sale.eventId} ${sessionId} ${offer.sale.elementId}`
  const { name, email } = person
  const open = () => new Checkout(offer, { name, email }, openOrderMemory(key))
  const checkout = checkouts.get(key) ?? open()
  checkouts.set(key, checkout)
  return checkout
}

/**
 * Whether somebody is ordering, or reads what has come of it. On a payment page they need the panel
 * no more: a notice tells them how the payment ends.
 */
function useIsOrdering({ state }: Checkout): boolean {
  const { step, handOff } = useLive(state)
  const [firstStep] = useState(step)
  const [isOrdering, setOrdering] = useState(false)
  const paysElsewhere = step === 'confirmation' && handOff?.opened === true
  const hasGoneOn = step === 'details' || step !== firstStep
  const isNow = !paysElsewhere && (isOrdering || hasGoneOn)
  if (isNow !== isOrdering) setOrdering(isNow)
  return isNow
}

function OpenCheckout({ element, isStaged, stage, onClose }: ElementRendererProps) {
  const eventId = stage.room && (stage.room.recordId ?? stage.room.key)
  // The room sends the element anew for many reasons; only other content needs another price.
  const content = JSON.stringify(readCheckout({ name: element.name, ...element.data }))
  const offer = useMemo(
    () => ({
      checkout: readCheckout(JSON.parse(content)),
      sale: eventId ? { elementId: element.id, eventId } : undefined,
    }),
    [content, element.id, eventId],
  )
  const sessionId = useMeetingState(({ snapshot }) => snapshot?.sessionId ?? '')
  const [checkout] = useState(() => checkoutFor(offer, stage, sessionId))
  const hasOrdered = useLive(checkout.state, ({ order }) => order?.isRecorded === true)
  const isOrdering = useIsOrdering(checkout)
  useHeldElement(element.id, isOrdering, { isSent: hasOrdered })
  useEffect(() => {
    if (isOrdering && !hasOrdered) unfinishedCheckout.set(checkout)
    else unfinishedCheckout.update((held) => (held === checkout ? null : held))
  }, [checkout, isOrdering, hasOrdered])
  useEffect(() => checkout.take(offer), [checkout, offer])
  useEffect(() => {
    const { bindOrder, notifyOfPurchase: notifyHost, awaitBreakout } = stage.actions
    return checkout.open({ participantId: stage.person?.participantId, bindOrder, notifyHost, awaitBreakout })
  }, [checkout, stage])
  const onContinue = isForGuest(stage) && !isStaged ? onClose : undefined
  return <CheckoutPanel {...{ checkout, onClose, onContinue }} />
}

/** When a guest closes the panel, a button stays: it also holds the downloads of a paid order. */
function GuestCheckout(props: ElementRendererProps) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(true)
  const { id } = props.element
  useEffect(() => {
    if (isOpen) return undefined
    foldedElements.update((ids) => [...ids, id])
    return () => foldedElements.update((ids) => ids.filter((other) => other !== id))
  }, [isOpen, id])
  function close() {
    unfinishedCheckout.set(null)
    setOpen(false)
  }
  if (isOpen) return <OpenCheckout {...props} onClose={close} />
  return (
    <StageInsets>
      <Button
        className="pointer-events-auto self-end justify-self-end rounded-full shadow-float motion-safe:animate-rise"
        onClick={() => setOpen(true)}
      >
        <ShoppingBag aria-hidden />
        {t('Open checkout')}
      </Button>
    </StageInsets>
  )
}

/** A checkout on stage. People who only watch a room can't order in it and don't see it. */
export default function CheckoutStage(props: ElementRendererProps) {
  const { isStaged, stage } = props
  const { view, actions } = stage
  if (view !== 'preview' && !actions.bindOrder) return null
  return isForGuest(stage) && !isStaged ? <GuestCheckout {...props} /> : <OpenCheckout {...props} />
}
