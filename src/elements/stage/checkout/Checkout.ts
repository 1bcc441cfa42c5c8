import { recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { refusalIn } from '@/lib/api/ApiError'
import { createRequestKeys } from '@/lib/api/requestKeys'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { text } from '@/lib/language/translate'
import { isWebAddress } from '@/lib/links/parseUrl'
import { createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import type { CheckoutPaymentMethod } from '../../records/selling/checkout'
import type {
  CheckoutRequest,
  PaymentProvider,
  PublicOrder,
  StartedOrder,
} from '../../records/selling/commerce'
import {
  type BuyerAnswers,
  checkBuyerAnswer,
  checkPaymentMethodReadiness,
  hasPayPalCheckoutLink,
  hasPayPalSellerEmail,
  ticksOf,
  usesHostedCheckout,
} from '../../records/selling/paymentMethods'
import { closeCheckoutPlaceholderTab, openCheckoutPlaceholderTab } from '../../selling/checkoutTab'
import { commerceApi } from '../../selling/commerceApi'
import { startPostPurchase } from './after-purchase/PostPurchaseRun'
import { Cart, type CheckoutOffer, wordsOfFailure } from './Cart'
import { toastHandOff, toastPaidOrder } from './checkoutToasts'
import type { KeptOrder, OrderMemory } from './orderMemory'
import { type HandOff, handOffTo, PlacedOrder } from './PlacedOrder'

/** What the page around a checkout does for it. */
export interface CheckoutRoom {
  participantId?: string
  bindOrder?: (orderId: string) => void
  notifyHost?: (orderId: string, notice: object) => void
  awaitBreakout?: (roomName: string) => Promise<void>
}

interface CheckoutState {
  step: 'cart' | 'details' | 'confirmation'
  answers: BuyerAnswers
  methodType: string
  /** Null until the platform has said so. */
  paypalAvailable: boolean | null
  /** The buyer has tried to pay, so wrong answers are marked. */
  showsFaults: boolean
  isProcessing: boolean
  error: RawErrorMessage
  handOff: HandOff | null
  order: PlacedOrder | null
}

const HOSTED_ROADS = {
  stripe: {
    start: commerceApi.createCheckoutSession,
    failed: text('Failed to create checkout session. Please try again.'),
  },
  paypal: {
    start: commerceApi.createPayPalOrder,
    failed: text('Failed to create PayPal checkout order. Please try again.'),
  },
}

const STRIPE_IS_MISSING = text(
  'Stripe is not connected. The host needs to connect their Stripe account in integrations before checkout can proceed.',
)

const codeOf = (error: unknown) => refusalIn(error)?.code

/** Whether the buyer has to look at their cart again: the host has changed or ended something in it. */
const isAboutCart = (error: unknown): boolean =>
  ['CHECKOUT_PRICE_CHANGED', 'DISCOUNT_REFUSED'].includes(codeOf(error) ?? '')

const messageOf = (error: unknown) => textOf(recordOf(error).message)

/** One buyer's way through a checkout, from the cart to the paid order. It goes on when its panel closes. */
export class Checkout {
  readonly cart: Cart
  readonly state = createLiveRecord<CheckoutState>({
    step: 'cart',
    answers: {},
    methodType: '',
    paypalAvailable: null,
    showsFaults: false,
    isProcessing: false,
    error: null,
    handOff: null,
    order: null,
  })
  /** An unchanged cart is sent under the same key, so a second try never makes a second order. */
  #keys = createRequestKeys('order')
  #room: CheckoutRoom = {}
  #isOpen = false
  /** The price and products with which the buyer has left the cart. The host may change them while they type. */
  #agreed: Pick<
    CheckoutRequest,
    'expectedTotal' | 'expectedCurrency' | 'expectedNames' | 'expectedShipping'
  > = {}
  /** The buyer could still pay this order on a page that they have left open, and the next one, too. */
  #left: PlacedOrder | null = null
  #sideOrder: { requestId?: string; recorded: Promise<unknown> } | null = null
  readonly #memory: OrderMemory | undefined

  constructor(offer: CheckoutOffer, answers: BuyerAnswers = {}, memory?: OrderMemory) {
    this.cart = new Cart(offer)
    this.state.patch({ answers })
    this.#memory = memory
    const kept = memory?.recall()
    if (!kept) return
    const { checkoutUrl: url } = kept.started
    // After a reload the page can't tell whether the payment page is still open.
    const handOff = url ? { url, opened: true, tab: null } : null
    this.state.patch({ step: 'confirmation', handOff, order: this.#place(kept) })
  }

  /** Call it when the panel opens, and the returned function when it closes. */
  open(room: CheckoutRoom): () => void {
    this.#room = room
    this.#isOpen = true
    this.state.get().order?.follow()
    this.#left?.follow()
    void this.#askForPayPal()
    return () => void (this.#isOpen = false)
  }

  /** The host's ways to pay, without those that can't work now. If none can, all are offered. */
  get methods(): CheckoutPaymentMethod[] {
    const { offer, quote } = this.cart.state.get()
    const { paymentMethods = offer.checkout.paymentMethods } = quote ?? {}
    const offered = paymentMethods.filter(({ enabled }) => enabled)
    const usable = offered.filter((method) => {
      if (method.type === 'stripe') return quote?.takesCards !== false
      const isPayPalThere = this.state.get().paypalAvailable !== false && hasPayPalSellerEmail(method)
      return method.type !== 'paypal' || hasPayPalCheckoutLink(method) || isPayPalThere
    })
    return usable.length > 0 ? usable : offered
  }

  /** The chosen way to pay; the first until one is chosen. */
  get method(): CheckoutPaymentMethod | undefined {
    return this.methods.find(({ type }) => type === this.state.get().methodType) ?? this.methods[0]
  }

  /** Follows the element. Where the host changes what a box says, the buyer has not ticked that. */
  take(offer: CheckoutOffer): void {
    const { answers } = this.state.get()
    const [before, now] = [this.cart.state.get().offer, offer].map(({ checkout }) =>
      ticksOf(checkout.formFields, answers),
    )
    const kept = Object.entries(answers).filter(([name]) => before?.[name] === now?.[name])
    this.state.patch({ answers: Object.fromEntries(kept) })
    this.cart.take(offer)
  }

  goTo(step: 'cart' | 'details'): void {
    const { order, handOff } = this.state.get()
    // An order that can still be paid is followed and remembered: its page may be open.
    if (order?.isOpen && handOff) this.#left = order
    else if (order) {
      order.stopFollowing()
      this.#memory?.forget()
    }
    // A buyer who pays the host directly may order again. After a payment page the key stays: they
    // may have paid there, and must not pay twice.
    const isPaidDirectly = handOff === null
    if (order?.isRecorded && isPaidDirectly) this.#keys = createRequestKeys('order')
    const { quote, offer } = this.cart.state.get()
    // After a reload, the price may not be known yet. A preview for the host shows any step without it.
    const next = quote || !offer.sale ? step : 'cart'
    this.state.patch({ step: next, error: null, order: null, handOff: null })
    const { total: expectedTotal, currency: expectedCurrency, shippingName: expectedShipping } = quote ?? {}
    const expectedNames = Object.fromEntries(this.cart.lines.map(({ id, name }) => [id, name]))
    this.#agreed = { expectedTotal, expectedCurrency, expectedNames, expectedShipping }
    // Products may have sold out meanwhile.
    if (next === 'cart') void this.cart.askForQuote()
  }

  answer(name: string, value: string | boolean): void {
    this.state.patch({ answers: { ...this.state.get().answers, [name]: value } })
  }

  /** The pay button. It opens a tab before its first wait, so call it inside the click. */
  async submitCheckoutPayment(): Promise<void> {
    const { isProcessing, answers, order } = this.state.get()
    if (isProcessing || order?.isRecorded) return
    if (this.cart.formFields.some((field) => checkBuyerAnswer(field, answers[field.name])))
      return this.state.patch({ showsFaults: true })
    const { method } = this
    this.state.patch({ isProcessing: true, error: null, handOff: null })
    const isPaidElsewhere = method && usesHostedCheckout(method) && !this.cart.isFree
    const tab = isPaidElsewhere ? openCheckoutPlaceholderTab() : null
    try {
      await this.#pay(method, tab)
    } catch (error) {
      this.#showFailure(error)
    } finally {
      if (!this.state.get().handOff?.opened) closeCheckoutPlaceholderTab(tab)
      this.state.patch({ isProcessing: false })
    }
  }

  /** Opens the payment page again, for the same order. */
  reopen(): void {
    const { handOff, order } = this.state.get()
    if (!handOff) return
    const reopened = handOffTo(openCheckoutPlaceholderTab(), handOff.url)
    this.state.patch({ handOff: reopened })
    order?.follow()
  }

  /** For a link to the payment page. The page can't tell whether such a tab is still open. */
  openedByLink(): void {
    const { handOff, order } = this.state.get()
    if (handOff) this.state.patch({ handOff: { ...handOff, opened: true } })
    order?.follow()
  }

  async #askForPayPal(): Promise<void> {
    if (!this.methods.some(({ type }) => type === 'paypal')) return
    const answer = await commerceApi.getPaymentAvailability().catch(() => null)
    if (answer) this.state.patch({ paypalAvailable: answer.data?.paypal === true })
  }

  #pay(method: CheckoutPaymentMethod | undefined, tab: Window | null): Promise<void> {
    if (this.cart.isFree) return this.#orderManually()
    if (method?.type === 'stripe') return this.#payOnHostedPage('stripe', tab)
    const { answers, paypalAvailable } = this.state.get()
    const readiness = checkPaymentMethodReadiness(method, answers, {
      paypalAvailable,
      items: this.cart.lines,
    })
    if (!readiness.ready) throw new Error(readiness.reason)
    if (readiness.url) return this.#payByHostsLink(readiness.url, tab)
    return readiness.manual ? this.#orderManually() : this.#payOnHostedPage('paypal', tab)
  }

  #request(paymentMethod: PaymentProvider): { request: CheckoutRequest; forget: () => void } {
    const { answers } = this.state.get()
    const customer = { name: trimmedTextOf(answers.name), email: trimmedTextOf(answers.email) }
    const expectedTicks = ticksOf(this.cart.state.get().offer.checkout.formFields, answers)
    const asked = {
      ...this.cart.request,
      customer,
      answers,
      paymentMethod,
      ...this.#agreed,
      expectedTicks,
    }
    const replaces = this.#left ? { orderId: this.#left.id, session: this.#left.sessionId } : undefined
    return {
      request: { ...asked, requestId: this.#keys.keyFor(asked), replaces },
      forget: () => this.#keys.forget(asked),
    }
  }

  #handOff(tab: Window | null, url: string): void {
    const handOff = handOffTo(tab, url)
    this.state.patch({ handOff })
    if (!this.#isOpen) toastHandOff(handOff)
  }

  async #payOnHostedPage(provider: 'stripe' | 'paypal', tab: Window | null): Promise<void> {
    const { request, forget } = this.#request(provider)
    const { data } = await HOSTED_ROADS[provider].start(request)
    if (!data?.checkoutUrl || !isWebAddress(data.checkoutUrl)) throw new Error(HOSTED_ROADS[provider].failed)
    this.#handOff(tab, data.checkoutUrl)
    this.#confirm(data, forget)
  }

  /** The buyer pays at a link of the host. Recording the order may fail without stopping them. */
  async #payByHostsLink(url: string, tab: Window | null): Promise<void> {
    this.#handOff(tab, url)
    const { request } = this.#request('paypal')
    const { requestId } = request
    const record = async () => {
      const {
        expectedTotal: _total,
        expectedCurrency: _currency,
        expectedNames: _names,
        expectedShipping: _shipping,
        expectedTicks: _ticks,
        ...order
      } = request
      const { data } = await commerceApi.createManualOrder(order)
      this.#room.bindOrder?.(data?.orderId ?? '')
    }
    const side =
      this.#sideOrder && this.#sideOrder.requestId === requestId
        ? this.#sideOrder
        : { requestId, recorded: record() }
    this.#sideOrder = side
    await side.recorded.catch((error: unknown) => {
      this.#sideOrder = null
      logger.warn('[Checkout] Failed to record PayPal order:', messageOf(error))
    })
  }

  async #orderManually(): Promise<void> {
    const { request, forget } = this.#request('manual')
    try {
      const { data } = await commerceApi.createManualOrder(request)
      if (!data?.orderId) throw new Error('The answer names no order.')
      this.#confirm(data, forget)
    } catch (error) {
      if (isAboutCart(error)) throw error
      logger.warn('[Checkout] Failed to persist manual order:', messageOf(error))
      const isRefused = refusalIn(error) !== null
      const order = PlacedOrder.unrecorded(isRefused ? 'refused' : 'unconfirmed')
      this.state.patch({ step: 'confirmation', order, error: isRefused ? wordsOfFailure(error) : null })
    }
  }

  #confirm(started: StartedOrder, forgetKey: () => void): void {
    this.#room.bindOrder?.(started.orderId)
    // For an unchanged cart, the server answers the same order again.
    if (this.#left?.id === started.orderId) {
      this.#left.stopFollowing()
      this.#left = null
    }
    const { quote } = this.cart.state.get()
    // The quote's notice is about cards, and without a payment page none is charged.
    const notice = started.checkoutUrl ? quote?.notice : undefined
    const placed = { started, bill: { lines: this.cart.lines, quote: quote && { ...quote, notice } } }
    this.#memory?.keep(placed)
    const order = this.#place(placed, forgetKey)
    this.state.patch({ step: 'confirmation', order })
    order.follow()
  }

  #place({ started, bill, paid: known }: KeptOrder, forgetKey = () => {}): PlacedOrder {
    const watcher = {
      bill,
      isWatched: () => this.#isOpen,
      handOff: () => this.state.get().handOff,
      onEnd: (paid: PublicOrder | null) => {
        forgetKey()
        const { order: shown } = this.state.get()
        const isReplaced = shown !== null && shown !== order
        if (!paid) return isReplaced ? undefined : this.#memory?.forget()
        if (shown !== order) this.state.patch({ step: 'confirmation', error: null, handOff: null, order })
        this.#memory?.keep({ started, bill, paid })
        this.#afterPayment(paid, order.sessionId)
      },
    }
    const order = new PlacedOrder(started, watcher, known)
    return order
  }

  #afterPayment(paid: PublicOrder, sessionId: string): void {
    const { automationEnabled, automationConfig, confirmation } = this.cart.state.get().offer.checkout
    // The first message may have been lost with the room's connection.
    this.#room.bindOrder?.(paid.orderId)
    if (!this.#isOpen) toastPaidOrder(paid)
    const automations = automationEnabled ? { ...automationConfig, ...paid.automations } : null
    const order = { ...paid, sessionId, getsReceipt: confirmation.emailReceiptEnabled }
    startPostPurchase(order, automations, this.#room)
  }

  #showFailure(error: unknown): void {
    const words = wordsOfFailure(error) || text('Payment failed. Please try again.')
    if (isAboutCart(error)) {
      // The cart asks for its price again, and says beside the code what is wrong with it.
      const isAboutCode = codeOf(error) === 'DISCOUNT_REFUSED'
      this.state.patch({ step: 'cart', order: null, error: isAboutCode ? null : words })
      void this.cart.askForQuote()
    } else {
      const lacksStripe = /STRIPE_NOT_CONNECTED|Stripe is not connected/.test(messageOf(error))
      this.state.patch({ error: lacksStripe ? STRIPE_IS_MISSING : words })
    }
  }
}
