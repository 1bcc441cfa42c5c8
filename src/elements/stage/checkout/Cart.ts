import { listOf, recordOf, textOf } from '@protocol/fields'
import { createStillWanted } from '@/lib/async/stillWanted'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { text, type TranslationValues } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { INVALID_DISCOUNT_CODE, priceCart, quoteOf } from '../../records/selling/cartPrice'
import {
  type CheckoutFormField,
  type CheckoutPayload,
  type CheckoutProduct,
  fieldsFor,
} from '../../records/selling/checkout'
import type { CheckoutQuote, CheckoutRequest, QuotedProduct } from '../../records/selling/commerce'
import { commerceApi } from '../../selling/commerceApi'

/** What is on sale. */
export interface CheckoutOffer {
  checkout: CheckoutPayload
  /** In a room the server computes the prices. A preview has no `sale` and adds them up itself. */
  sale?: { elementId: string; eventId: string }
}

interface CartState {
  offer: CheckoutOffer
  /** By line; a line without an entry has the quantity that the host set. */
  quantities: ReadonlyMap<string, number>
  shippingOptionId: string
  /** The code that applies; empty for none. */
  discountCode: string
  discountError: RawErrorMessage
  /** Products as the server sells them, as far as it has said. */
  sold: readonly QuotedProduct[]
  /** The last known prices. They hold only while `pricing` is "current". */
  quote: CheckoutQuote | null
  pricing: 'asking' | 'current' | 'failed'
  error: RawErrorMessage
}

/** A failure as a sentence for the translator, with its values where it names any. */
export function wordsOfFailure(error: unknown): RawErrorMessage {
  const { message, payload } = recordOf(error)
  const { text: sentence, vars } = recordOf(recordOf(payload).details)
  return textOf(sentence)
    ? { text: textOf(sentence), vars: recordOf(vars) as TranslationValues }
    : textOf(message)
}

/** The products that a refusal is about, as they are sold now. */
const itemsIn = (error: unknown) => listOf(recordOf(recordOf(error).payload).items) as QuotedProduct[]

/** What a buyer has chosen and what that costs. Every change asks for the price again; only the last answer counts. */
export class Cart {
  readonly state
  readonly #quotes = createStillWanted()

  constructor(offer: CheckoutOffer) {
    this.state = createLiveRecord<CartState>({
      offer,
      quantities: new Map(),
      shippingOptionId: '',
      discountCode: '',
      discountError: null,
      sold: [],
      quote: null,
      pricing: 'asking',
      error: null,
    })
  }

  /**
   * Every line of the offer with the buyer's quantity, which may be 0. Its product is as the server
   * sells it: the catalog may have changed since the checkout was made.
   */
  get offered(): CheckoutProduct[] {
    const { offer, quantities, sold } = this.state.get()
    return offer.checkout.products.map((line) => ({
      ...line,
      ...(offer.sale && sold.find(({ id }) => id === line.id)),
      quantity: Math.min(line.maxQuantity, quantities.get(line.id) ?? line.quantity),
    }))
  }

  get lines(): CheckoutProduct[] {
    return this.offered.filter(({ quantity }) => quantity > 0)
  }

  /** What this cart's buyer is asked. */
  get formFields(): CheckoutFormField[] {
    return fieldsFor(this.state.get().offer.checkout, this.lines)
  }

  /** Whether there is nothing to pay: the order then needs no way to pay. */
  get isFree(): boolean {
    return this.state.get().quote?.total === 0
  }

  get request(): CheckoutRequest {
    const { offer, discountCode, shippingOptionId } = this.state.get()
    const items = this.lines.map(({ id, productId, quantity }) => ({ id, productId, quantity }))
    return { elementId: '', eventId: '', ...offer.sale, items, discountCode, shippingOptionId }
  }

  /** Follows the element, which its host may change while it is on stage. */
  take(offer: CheckoutOffer): void {
    this.#change({ offer, sold: [] })
  }

  setQuantity(lineId: string, quantity: number): void {
    this.#change({ quantities: new Map(this.state.get().quantities).set(lineId, quantity) })
  }

  chooseShipping(shippingOptionId: string): void {
    this.#change({ shippingOptionId })
  }

  removeDiscount(): void {
    this.#change({ discountCode: '' })
  }

  /** Tries a code. A wrong one leaves the cart as it was. */
  async applyDiscountCode(typed: string): Promise<void> {
    if (!typed.trim()) return
    this.state.patch({ discountError: null })
    try {
      const { discountCode } = await this.#price(typed.trim())
      this.#change({ discountCode: discountCode || typed.trim() })
    } catch (error) {
      this.state.patch({ discountError: wordsOfFailure(error) || INVALID_DISCOUNT_CODE })
    }
  }

  async askForQuote(): Promise<void> {
    const signal = this.#quotes.begin()
    const { discountCode } = this.state.get()
    this.state.patch({ pricing: 'asking', error: null })
    try {
      const quote = await this.#price(discountCode)
      if (!signal.aborted) this.state.patch({ quote, sold: this.#soldWith(quote.items), pricing: 'current' })
    } catch (error) {
      if (signal.aborted) return
      const words = wordsOfFailure(error) || text('The price could not be loaded.')
      const isCodeRefused = recordOf(error).code === 'DISCOUNT_REFUSED'
      // A smaller cart may no longer reach the code's minimum.
      if (discountCode && isCodeRefused) this.#change({ discountCode: '', discountError: words })
      else this.state.patch({ pricing: 'failed', error: words, sold: this.#soldWith(itemsIn(error)) })
    }
  }

  #soldWith(news: readonly QuotedProduct[]): readonly QuotedProduct[] {
    return [...news, ...this.state.get().sold.filter((known) => news.every(({ id }) => id !== known.id))]
  }

  #change(changes: Partial<CartState>): void {
    this.state.patch({ discountError: null, ...changes })
    void this.askForQuote()
  }

  async #price(discountCode: string): Promise<CheckoutQuote> {
    const { offer, shippingOptionId } = this.state.get()
    if (offer.sale) {
      const { data } = await commerceApi.quoteCheckout({ ...this.request, discountCode })
      if (!data) throw new Error(text('The price could not be loaded.'))
      return data
    }
    if (new Set(this.lines.map(({ currency }) => currency)).size > 1)
      throw new Error(text('Products in different currencies cannot be bought together.'))
    const priced = priceCart(offer.checkout, { lines: this.lines, discountCode, shippingOptionId })
    if (priced.ok) return quoteOf(this.lines, priced)
    // The same form as a refusal of the server.
    const payload = { details: { text: priced.message, vars: priced.vars } }
    throw Object.assign(new Error(priced.message), { code: 'DISCOUNT_REFUSED', payload })
  }
}
