/*
 * Holds the rules for a checkout draft that the editor's steps share. `readCheckoutDraft` turns a
 * stored record into a draft, `findCheckoutFault` names the first step that needs correcting, and
 * `buildCheckoutPayload` makes the form to store, with trimmed and distinct choices and field
 * order taken from list position. `asSoldNow` fills in current catalog data for showing. The
 * functions here return new values and leave the draft they are given unchanged.
 */
import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import { isWebAddress } from '@/lib/links/parseUrl'
import { currencySymbolOf } from '@/lib/money'
import {
  actionSetting,
  type CheckoutPayload,
  type CheckoutPaymentMethod,
  createCheckoutProduct,
  fillFromCatalog,
  readCheckout,
} from '../../records/selling/checkout'
import { type CommerceProduct, HIGHEST_PRICE } from '../../records/selling/commerce'
import {
  buildHostedCheckoutUrl,
  hasPayPalCheckoutLink,
  hasPayPalSellerEmail,
} from '../../records/selling/paymentMethods'
import { resolvePlayableVideo } from '../../records/selling/resolvePlayableVideo'
import { UNREADABLE_AMOUNT } from '../../selling/AmountField'
import type { ElementDraft } from '../shared/useElementDraft'

export interface StepProps {
  editor: ElementDraft<CheckoutPayload>
}

/**
 * The messages are constants so that a field and the final check can show the same words, as
 * `INVALID_DOWNLOAD_URL` does in the products step and in `findCheckoutFault`.
 */
export const LACKS_PAYPAL_EMAIL = text('Enter the PayPal email that will receive payments for this checkout.')
export const INVALID_CHECKOUT_URL = text('Enter a valid http(s) checkout URL.')
export const INVALID_DOWNLOAD_URL = text('The download URL must begin with https:// or http://.')
export const UNPLAYABLE_VIDEO = text(
  "That link can't be played. Use a YouTube or Vimeo link, or a link ending in .mp4, .webm or .mov.",
)

/**
 * Null means a new checkout, which starts with one product to fill in. An existing record keeps
 * the products that were read from it.
 */
export function readCheckoutDraft(value: AnyRecord | null): CheckoutPayload {
  const checkout = readCheckout(value)
  return value ? checkout : { ...checkout, products: [createCheckoutProduct(checkout.name, 0)] }
}

/** A copy of the list in which one entry has these fields changed. */
export const patchEntry = <Entry>(entries: readonly Entry[], at: number, fields: Partial<Entry>): Entry[] =>
  entries.map((entry, index) => (index === at ? { ...entry, ...fields } : entry))

/** The currency of the checkout: that of its products. */
export const currencyOf = ({ products }: CheckoutPayload): string => products[0]?.currency ?? 'USD'

export const MIXED_CURRENCIES = text('All products of a checkout need the same currency.')

/** Whether the prices can't be added up. */
export const hasMixedCurrencies = (draft: CheckoutPayload): boolean =>
  draft.products.some(({ currency }) => currency !== currencyOf(draft))

/** Whether something was typed that is no web address. */
export const isBrokenLink = (address = ''): boolean => address.trim() !== '' && !isWebAddress(address)

/**
 * Either a seller's email or a checkout link is enough; other types of method never lack one.
 */
export const lacksPayPalSeller = (method: CheckoutPaymentMethod): boolean =>
  method.type === 'paypal' && !hasPayPalSellerEmail(method) && !hasPayPalCheckoutLink(method)

export type StepId = 'products' | 'pricing' | 'payment' | 'form' | 'branding' | 'after'

/**
 * Looks at the direct fields of each entry, not at nested objects. `Number.isNaN` converts
 * nothing, so { price: NaN } is found, while a code spelled 'NaN' or a missing field is not.
 */
const hasUnreadableAmount = (entries: readonly object[]): boolean =>
  entries.some((entry) => Object.values(entry).some(Number.isNaN))

/**
 * The first mistake that would keep buyers from paying or from getting their goods, with its step.
 * On a platform without PayPal, a PayPal method counts only if it has a link of its own.
 */
export function findCheckoutFault(
  draft: CheckoutPayload,
  { hasPayPal }: { hasPayPal: boolean },
): { step: StepId; error: string } | null {
  const { products, pricing, formFields, confirmation, automationEnabled, automationConfig } = draft
  // Keeps the methods buyers could really use. Without PayPal on the platform, an enabled PayPal
  // method without a link is dropped, so if it is the only one the list is empty and the payment
  // step is at fault.
  const methods = draft.paymentMethods.filter(
    (method) =>
      method.enabled && (hasPayPal || method.type !== 'paypal' || buildHostedCheckoutUrl(method) !== ''),
  )
  // Codes that are switched off can't block the checkout, so unfinished ones may stay in the
  // draft.
  const codes = pricing.discountCodesEnabled ? draft.discountCodes : []
  // False when automation is off and undefined when no action plays a video; the last check treats
  // both as nothing to test.
  const video = automationEnabled && automationConfig.actions.find(({ type }) => type === 'play_video')
  // The order counts, since only the first wrong row is reported. Unreadable amounts come before
  // the comparisons because NaN > HIGHEST_PRICE and NaN <= 0 are both false, so a NaN would pass
  // those. Codes are compared trimmed and in lower case: 'LIVE20' and ' live20 ' make a set of 1
  // for 2 codes, a duplicate. All rows are computed on every call, even after a wrong one, so each
  // condition has to cope with a draft that fails an earlier row.
  const checks: [StepId, isWrong: boolean, error: string][] = [
    ['products', products.some(({ name }) => !name.trim()), text('Give every product a name.')],
    ['products', hasUnreadableAmount(products), UNREADABLE_AMOUNT],
    ['products', products.some(({ price }) => price > HIGHEST_PRICE), text('This price is too high.')],
    ['products', hasMixedCurrencies(draft), MIXED_CURRENCIES],
    [
      'products',
      products.some((line) => !line.productId && line.type === 'digital' && isBrokenLink(line.download_url)),
      INVALID_DOWNLOAD_URL,
    ],
    ['pricing', hasUnreadableAmount(codes), UNREADABLE_AMOUNT],
    ['pricing', pricing.shippingEnabled && hasUnreadableAmount(pricing.shippingOptions), UNREADABLE_AMOUNT],
    [
      'pricing',
      codes.some(({ code, value }) => !code.trim() || value <= 0),
      text('Give every discount a code and an amount.'),
    ],
    [
      'pricing',
      new Set(codes.map(({ code }) => code.trim().toLowerCase())).size < codes.length,
      text('Two discounts have the same code.'),
    ],
    [
      'pricing',
      pricing.shippingEnabled && pricing.shippingOptions.some(({ name }) => !name.trim()),
      text('Give every shipping option a name.'),
    ],
    ['payment', methods.length === 0, text('Turn on at least one way to pay.')],
    ['payment', hasPayPal && methods.some(lacksPayPalSeller), LACKS_PAYPAL_EMAIL],
    ['payment', methods.some((method) => isBrokenLink(buildHostedCheckoutUrl(method))), INVALID_CHECKOUT_URL],
    ['form', formFields.some(({ label }) => !label.trim()), text('Give every field a label.')],
    [
      'form',
      formFields.some(({ type, options }) => type === 'select' && !options?.some((option) => option.trim())),
      text('Give every list at least one choice.'),
    ],
    ['after', isBrokenLink(confirmation.downloadUrl), INVALID_DOWNLOAD_URL],
    ['after', Boolean(video && !resolvePlayableVideo(actionSetting(video, 'videoUrl'))), UNPLAYABLE_VIDEO],
  ]
  // With no wrong row, the empty array leaves both names undefined and the result is null.
  const [step, , error] = checks.find(([, isWrong]) => isWrong) ?? []
  return step && error ? { step, error } : null
}

/** The draft as it is stored and previewed. */
export const buildCheckoutPayload = (draft: CheckoutPayload): CheckoutPayload => ({
  ...draft,
  name: draft.name.trim() || 'Checkout',
  pricing: {
    ...draft.pricing,
    currency: currencyOf(draft),
    currencySymbol: currencySymbolOf(currencyOf(draft)),
  },
  formFields: draft.formFields.map((field, displayOrder) => ({
    ...field,
    displayOrder,
    ...(field.options && {
      options: [...new Set(field.options.map((option) => option.trim()))].filter(Boolean),
    }),
  })),
})

/** The draft as buyers see it: products from the catalog show their present price and texts. */
export const asSoldNow = (
  draft: CheckoutPayload,
  catalog: readonly CommerceProduct[] = [],
): CheckoutPayload => ({
  ...draft,
  products: draft.products.map((line) => {
    // A line without a link, or whose product isn't in the given catalog, is returned as it is
    // with its stored price. That also covers a catalog that hasn't loaded, which defaults to an
    // empty list.
    const product = line.productId && catalog.find(({ _id }) => _id === line.productId)
    return product ? fillFromCatalog(line, product) : line
  }),
})
