import {
  type AnyRecord,
  choiceOf,
  firstField,
  idText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import { text } from '@/lib/language/text'
import type { CommerceProduct, RecurringInterval } from './commerce'

export interface CheckoutProduct {
  id: string
  /** The catalog's product that filled the line. Its price and download replace the line's. */
  productId?: string
  name: string
  description: string
  price: number
  currency: string
  image: string
  type: string
  quantity: number
  maxQuantity: number
  isRecurring: boolean
  recurringInterval: RecurringInterval
  download_url?: string
}

export interface ShippingOption {
  id: string
  name: string
  price: number
}

interface CheckoutPricing {
  subtotalEnabled: boolean
  taxEnabled: boolean
  /** In percent. */
  taxRate: number
  taxLabel: string
  shippingEnabled: boolean
  shippingOptions: readonly ShippingOption[]
  discountCodesEnabled: boolean
  currency: string
  currencySymbol: string
}

export interface CheckoutPaymentMethod {
  type: string
  enabled: boolean
  config: AnyRecord
}

export interface CheckoutFormField {
  id: string
  name: string
  label: string
  type: string
  required: boolean
  displayOrder: number
  placeholder?: string
  options?: readonly string[]
}

export interface CheckoutDiscountCode {
  code: string
  enabled: boolean
  minPurchase: number
  type: 'percent' | 'fixed'
  /** Percent, or major units. */
  value: number
}

export interface PostPurchaseAction {
  type: string
  enabled: boolean
  config: AnyRecord
}

const BRANDING = {
  primaryColor: '#8B5CF6',
  backgroundColor: '#0a0a1a',
  logo: '',
  companyName: '',
  supportEmail: '',
  termsUrl: '',
  privacyUrl: '',
}

const CONFIRMATION = {
  heading: text('Thank you for your purchase!') as string,
  message: text('Your order has been confirmed.') as string,
  showOrderSummary: true,
  redirectUrl: '',
  /** In seconds. */
  redirectDelay: 5,
  downloadUrl: '',
  emailReceiptEnabled: true,
}

const PRICING = {
  subtotalEnabled: true,
  taxEnabled: false,
  taxRate: 0,
  taxLabel: text('Tax') as string,
  shippingEnabled: false,
  discountCodesEnabled: false,
  currency: 'USD',
  currencySymbol: '$',
}

const BLANK_UPSELL_OFFER = { name: '', description: '', price: 0, originalPrice: 0 }
export const BLANK_ONBOARDING_MESSAGE = { title: '', message: '', actionButton: '', actionUrl: '' }

export type CheckoutBranding = typeof BRANDING
export type CheckoutConfirmation = typeof CONFIRMATION
export type UpsellOffer = typeof BLANK_UPSELL_OFFER
export type OnboardingMessage = typeof BLANK_ONBOARDING_MESSAGE

export interface CheckoutAutomationConfig {
  actions: readonly PostPurchaseAction[]
  upsellOffer: UpsellOffer | null
  onboardingMessage?: OnboardingMessage | null
}

/** The data of a checkout element. */
export interface CheckoutPayload {
  name: string
  mode: string
  products: readonly CheckoutProduct[]
  pricing: CheckoutPricing
  paymentMethods: readonly CheckoutPaymentMethod[]
  formFields: readonly CheckoutFormField[]
  branding: CheckoutBranding
  confirmation: CheckoutConfirmation
  discountCodes: readonly CheckoutDiscountCode[]
  automationEnabled: boolean
  automationConfig: CheckoutAutomationConfig
}

const PAYMENT_METHODS = [
  { type: 'stripe', enabled: false },
  { type: 'paypal', enabled: false },
  { type: 'manual', enabled: true },
]

const FORM_FIELDS = [
  { id: 'email', name: 'email', label: text('Email'), type: 'email', required: true },
  { id: 'name', name: 'name', label: text('Full Name'), type: 'text', required: true },
]

const SHIPPING_ADDRESS = {
  id: 'shipping_address',
  name: 'shipping_address',
  label: text('Shipping Address'),
  type: 'textarea',
  required: true,
}

/** A field in either spelling. */
const fieldOf = (source: unknown, name: string) => firstField(recordOf(source), name, toSnakeCase(name))

/** The defaults, each replaced by the source's value where that has the same type. Numbers are never negative. */
function fill<Block extends Record<string, string | number | boolean>>(defaults: Block, source: unknown) {
  const entries = Object.entries(defaults).map(([name, fallback]) => {
    const given = fieldOf(source, name)
    if (typeof fallback === 'number') return [name, Math.max(0, numberOf(given, fallback))]
    return [name, typeof given === typeof fallback ? given : fallback]
  })
  return Object.fromEntries(entries) as Block
}

const recordsIn = (source: unknown, name: string) => listOf(fieldOf(source, name)).filter(isRecord)
const orElse = (records: readonly AnyRecord[], fallback: readonly AnyRecord[]) =>
  records.length > 0 ? records : fallback

const MAX_PIECES = 10_000
const countOf = (value: unknown, fallback: number) =>
  Math.min(MAX_PIECES, Math.max(1, Math.floor(numberOf(value, fallback))))

function readProduct(source: AnyRecord, index: number, name: string): CheckoutProduct {
  const shown = { name, description: text('Live offer'), price: 0, image: '', isRecurring: false as boolean }
  const productId = idText(fieldOf(source, 'productId'))
  const download = textOf(fieldOf(source, 'downloadUrl'))
  const maxQuantity = countOf(fieldOf(source, 'maxQuantity'), 10)
  return {
    id: idText(source.id) || `prod_${index}`,
    ...(productId && { productId }),
    ...fill(shown, source),
    currency: textOf(source.currency).toUpperCase() || 'USD',
    type: textOf(source.type) || 'digital',
    quantity: Math.min(maxQuantity, countOf(source.quantity, 1)),
    maxQuantity,
    recurringInterval: choiceOf(fieldOf(source, 'recurringInterval'), ['yearly'], 'monthly'),
    ...(download && { download_url: download }),
  }
}

function readFormField(source: AnyRecord, index: number): CheckoutFormField {
  const id = idText(source.id) || `field_${index}`
  const defaults = { name: id, label: '', type: 'text', required: false as boolean, displayOrder: index }
  const options = listOf(source.options).map(textOf).filter(Boolean)
  return {
    id,
    ...fill(defaults, source),
    ...(textOf(source.placeholder) && { placeholder: textOf(source.placeholder) }),
    ...(options.length > 0 && { options }),
  }
}

const readSwitched = (source: AnyRecord, isOnByDefault: boolean) => ({
  ...fill({ type: '', enabled: isOnByDefault }, source),
  config: recordOf(source.config),
})

function readAutomations(source: unknown): CheckoutAutomationConfig {
  const [offer, message] = [fieldOf(source, 'upsellOffer'), fieldOf(source, 'onboardingMessage')]
  return {
    actions: recordsIn(source, 'actions').map((action) => readSwitched(action, true)),
    upsellOffer: isRecord(offer) ? fill(BLANK_UPSELL_OFFER, offer) : null,
    ...(isRecord(message) && { onboardingMessage: fill(BLANK_ONBOARDING_MESSAGE, message) }),
  }
}

/** Any data of a checkout element, with every field present; without data, a new checkout. */
export function readCheckout(data: unknown): CheckoutPayload {
  const name = textOf(fieldOf(data, 'name')) || 'Checkout'
  const pricing = fieldOf(data, 'pricing')
  return {
    name,
    ...fill({ mode: 'single', automationEnabled: false as boolean }, data),
    products: orElse(recordsIn(data, 'products'), [{}]).map((line, index) => readProduct(line, index, name)),
    pricing: {
      ...fill(PRICING, pricing),
      shippingOptions: recordsIn(pricing, 'shippingOptions').map((option, index) =>
        fill({ id: `shipping_${index}`, name: '', price: 0 }, option),
      ),
    },
    paymentMethods: orElse(recordsIn(data, 'paymentMethods'), PAYMENT_METHODS).map((method) =>
      readSwitched(method, false),
    ),
    formFields: orElse(recordsIn(data, 'formFields'), FORM_FIELDS)
      .map(readFormField)
      .toSorted((one, other) => one.displayOrder - other.displayOrder),
    branding: fill(BRANDING, fieldOf(data, 'branding')),
    confirmation: fill(CONFIRMATION, fieldOf(data, 'confirmation')),
    discountCodes: recordsIn(data, 'discountCodes').map((code) => ({
      ...fill({ code: '', enabled: true as boolean, minPurchase: 0, value: 0 }, code),
      type: choiceOf(code.type, ['fixed'], 'percent'),
    })),
    automationConfig: readAutomations(fieldOf(data, 'automationConfig')),
  }
}

/** Whether a checkout sells anything that is sent to its buyers. */
const sendsAnything = ({ pricing, products }: CheckoutPayload) =>
  pricing.shippingEnabled || products.some(({ type }) => type === 'physical')

/**
 * Adds a field for the shipping address if anything is shipped and no other text field can hold it.
 * Call this only when shipping has changed: the host may remove the field.
 */
export function askingWhereTo(draft: CheckoutPayload): CheckoutPayload {
  const others = draft.formFields.filter(({ id }) => id !== SHIPPING_ADDRESS.id)
  const isAsked = others.some(
    ({ name, type }) => !['name', 'email'].includes(name) && ['text', 'textarea'].includes(type),
  )
  const address = { ...SHIPPING_ADDRESS, displayOrder: others.length }
  return { ...draft, formFields: sendsAnything(draft) && !isAsked ? [...others, address] : others }
}

/**
 * Whether anything in a cart is sent to its buyer. Where no product of the checkout is marked as
 * physical, its shipping is meant for all of them.
 */
export function isShipped(
  { products }: Pick<CheckoutPayload, 'products'>,
  lines: readonly CheckoutProduct[],
) {
  const isPhysical = ({ type }: CheckoutProduct) => type === 'physical'
  return lines.some(isPhysical) || !products.some(isPhysical)
}

/** What the buyer of these lines is asked. The address stays in the form if what was sent is no longer sold. */
export const fieldsFor = (checkout: CheckoutPayload, lines: readonly CheckoutProduct[]) =>
  checkout.formFields.filter(
    ({ id }) => id !== SHIPPING_ADDRESS.id || (sendsAnything(checkout) && isShipped(checkout, lines)),
  )

/** A new line of a checkout. */
export const createCheckoutProduct = (name: string, index: number): CheckoutProduct =>
  readProduct({ id: `prod_${Date.now()}_${index}` }, index, name)

/** A line with what a product of the catalog says; its id and quantities stay. */
export const fillFromCatalog = (line: CheckoutProduct, product: CommerceProduct): CheckoutProduct => ({
  ...line,
  productId: idText(product._id ?? product.id),
  name: product.name ?? '',
  description: product.description ?? '',
  price: product.price ?? 0,
  currency: product.currency || 'USD',
  image: product.image ?? '',
  type: product.type || 'digital',
  isRecurring: Boolean(product.isRecurring),
  recurringInterval: product.recurringInterval ?? 'monthly',
})

/** The actions that run after a purchase, in their order. */
export const actionsToRun = ({ actions }: CheckoutAutomationConfig): PostPurchaseAction[] =>
  actions.filter(({ type, enabled }) => enabled && type !== 'grant_access')

/** A text among an action's settings. */
export const actionSetting = ({ config }: PostPurchaseAction, name: string): string =>
  textOf(fieldOf(config, name)).trim()

/** The breakout room that an action moves the buyer into. */
export const breakoutRoomOf = (action: PostPurchaseAction): string =>
  actionSetting(action, 'roomName') || 'Premium Onboarding'
