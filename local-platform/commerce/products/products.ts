/*
 * Stores the products of a seller's catalog and answers the requests that list, create, change and
 * delete them or give them a Stripe price. What a page sends is cleaned or refused by `readForm`
 * before it is stored, and what goes back is shaped by `showProduct`. The routes take the account
 * from the caller and look a product up by id and owner together, so no request names the account
 * it works on. Outside the routes, `findShortage` compares order lines with the stock, and
 * `withoutCatalog` cuts a checkout's ties to the catalog.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import {
  type AnyRecord,
  choiceOf,
  cutText,
  idText,
  listOf,
  numberOrNull,
  recordOf,
  trimmedTextOf,
} from '@protocol/fields'
import { type CheckoutProduct, fillFromCatalog, readCheckout } from '@/elements/records/selling/checkout'
import {
  type CommerceProduct,
  CURRENCIES,
  HIGHEST_PRICE,
  PRODUCT_TYPES,
  type ProductForm,
  productFormOf,
} from '@/elements/records/selling/commerce'
import { text } from '@/lib/language/text'
import { isWebAddress } from '@/lib/links/parseUrl'
import { toMajorUnits, toMinorUnits } from '@/lib/minorUnits'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { containing } from '../../ground/storage/conditions'
import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { needPermission } from '../../workspace/rooms/roomAccess'
import { managesSelling, needPaymentAccount, needSeller } from '../account/paymentAccount'

export interface Product extends ProductForm {
  /**
   * Missing until the product is synced, and dropped again when an update changes the terms of the
   * price.
   */
  stripePriceId?: string
}

export const PRODUCTS = recordKind<Product>('product', [], MADE_BY_HAND)

/** The first product that the lines need more of than is in stock, with the remaining count. */
export function findShortage(
  { records }: Platform,
  lines: readonly { productId?: string; quantity: number }[],
) {
  // One product can stand on several lines, so the quantities are added up first. With 4 in stock,
  // lines of 2 and 3 would each pass alone, but together they need 5 and are reported with a count
  // of 4.
  const wanted = new Map<string, number>()
  for (const { productId, quantity } of lines)
    if (productId) wanted.set(productId, (wanted.get(productId) ?? 0) + quantity)
  for (const [id, quantity] of wanted) {
    const product = records.of(PRODUCTS).get(id)
    // A count of null means that no number was given, so it never runs short. Deleted products and
    // those without tracking are passed over too, and a quantity equal to the stock is enough.
    if (product?.trackInventory && product.stockCount !== null && product.stockCount < quantity)
      return { name: product.name, count: product.stockCount }
  }
  return undefined
}

/** The names of the checkouts that sell a product beside others in another currency: nobody can pay these together. */
function checkoutsMixing({ records }: Platform, { id, ownerId, currency }: Stored<Product>): string[] {
  // The catalog's currency goes before the one in the line, which counts only for lines without a
  // stored product. The caller has already saved the new currency, so the changed product's own
  // line never looks like a different one.
  const currencyOf = (line: CheckoutProduct) =>
    records.of(PRODUCTS).get(line.productId ?? '')?.currency ?? line.currency
  const checkouts = records.of(entityKind('element')).list({ ownerId, type: 'checkout' })
  return checkouts
    .map(({ name, data }) => readCheckout({ name, ...recordOf(data) }))
    .filter(({ products }) => products.some(({ productId }) => productId === id))
    .filter(({ products }) => products.some((line) => currencyOf(line) !== currency))
    .map(({ name }) => name)
}

/**
 * A checkout's data for a copy in another account, which has another catalog. What came from the
 * catalog becomes the copy's own, as it is sold now.
 */
export function withoutCatalog({ records }: Pick<Platform, 'records'>, data: AnyRecord): AnyRecord {
  // Data without a list of products is handed back as it is.
  if (!Array.isArray(data.products)) return data
  const products = data.products.map((entry: unknown) => {
    // The id may come under either spelling, and `product_id` wins if both are there. Both are
    // taken out of `line`, so the copy can't point at a product of the old account.
    const { productId, product_id = productId, ...line } = recordOf(entry)
    const product = records.of(PRODUCTS).get(idText(product_id))
    // The product may have been deleted since. The line then keeps just what it says itself.
    if (!product) return line
    // The id is removed once more after filling, so the result has no `productId` whatever the
    // filling returns.
    const { productId: _, ...own } = fillFromCatalog(line as unknown as CheckoutProduct, showProduct(product))
    return own
  })
  return { ...data, products }
}

/**
 * Builds a complete form from what was sent. A missing field gets its default and not the stored
 * value, so an update must send the whole product: without `isActive` it becomes active, without
 * `isRecurring` it is sold once.
 */
function readForm(sent: AnyRecord): ProductForm {
  const words = (field: string, longest: number) => cutText(trimmedTextOf(sent[field]), longest)
  const currency = choiceOf(sent.currency, CURRENCIES, 'USD')
  const amount = (value: unknown) => {
    // Missing and negative amounts become 0. For the price that leads to a refusal below, for
    // `compareAtPrice` it means that there is none.
    const given = Math.max(0, numberOrNull(value) ?? 0)
    if (given > HIGHEST_PRICE) throw badRequest(text('This price is too high.'))
    // Going through minor units and back leaves an amount that the currency can express.
    return toMajorUnits(toMinorUnits(given, currency), currency)
  }
  // Null stays null, because "not counted" differs from "sold out". Otherwise 7.9 becomes 7 and -3
  // becomes 0.
  const stock = numberOrNull(sent.stockCount)
  const form = {
    name: words('name', 200),
    description: words('description', 5000),
    type: choiceOf(sent.type, PRODUCT_TYPES, 'digital'),
    price: amount(sent.price),
    compareAtPrice: amount(sent.compareAtPrice) || null,
    currency,
    image: words('image', 2048),
    downloadUrl: words('downloadUrl', 2048),
    isRecurring: sent.isRecurring === true,
    recurringInterval: choiceOf(sent.recurringInterval, ['yearly'], 'monthly'),
    trackInventory: sent.trackInventory === true,
    stockCount: stock === null ? null : Math.max(0, Math.floor(stock)),
    category: words('category', 100),
    tags: listOf(sent.tags)
      .slice(0, 50)
      .map((tag) => cutText(trimmedTextOf(tag), 60))
      .filter(Boolean),
    isActive: sent.isActive !== false,
  }
  // Checked on the cleaned values, so a price of -5, which has become 0 by now, is refused as
  // well.
  if (!form.name || form.price <= 0) throw badRequest(text('Name and price are required'))
  if (form.downloadUrl && !isWebAddress(form.downloadUrl))
    throw badRequest(text('The download URL must begin with https:// or http://.'))
  return form
}

const showProduct = (product: Stored<Product>): CommerceProduct => ({
  ...productFormOf(product),
  _id: product.id,
  stripePriceId: product.stripePriceId,
})

/** A price at Stripe cannot be changed: a product with other terms needs a new one. */
const hasSameTerms = (one: ProductForm, other: ProductForm) =>
  (['price', 'currency', 'isRecurring', 'recurringInterval'] as const).every(
    (term) => one[term] === other[term],
  )

/**
 * The catalog. People who build stage elements can read it, people who manage sales can change
 * it.
 */
export function productRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records, events } = platform
  const products = records.of(PRODUCTS)
  // The routes that change something begin with this, before they look at a product or at the sent
  // form.
  const sellerOf = (request: FastifyRequest) => needSeller(callers.need(request)).accountId

  /** People who don't manage sales don't get the file that buyers pay for. */
  function openCatalog(request: FastifyRequest) {
    const caller = callers.need(request)
    needPermission(caller, 'studio.manageElements')
    // The file's address is blanked in a copy, so the stored product keeps it.
    const show = (product: Stored<Product>) =>
      showProduct(managesSelling(caller) ? product : { ...product, downloadUrl: '' })
    return { ownerId: caller.accountId, show }
  }

  // Another account's product gets the same answer as one that doesn't exist.
  function needProduct(ownerId: string, { params: { id } }: IdRequest): Stored<Product> {
    const product = products.find({ id, ownerId })
    if (!product) throw notFound('This product does not exist.')
    return product
  }

  // Call it after the change is stored. It tells listeners the kind and id, and returns the answer
  // for the page.
  function announce(name: 'record.created' | 'record.updated' | 'record.deleted', product: Stored<Product>) {
    events.announce(name, product.ownerId ?? '', { kind: PRODUCTS.name, id: product.id })
    return { success: true, data: showProduct(product) }
  }

  api.get('/commerce/products', (request) => {
    const { ownerId, show } = openCatalog(request)
    const search = queryOf(request).text('search').trim()
    // A product is found if any one of these fields contains the search. An empty search adds no
    // condition and lists the whole catalog.
    const anyOf = ['name', 'description', 'category'].map((field) => ({ [field]: containing(search) }))
    const found = products.list({ ownerId, ...(search && { anyOf }) }, { descending: true })
    return { success: true, data: found.map(show) }
  })

  api.get('/commerce/products/:id', (request: IdRequest) => {
    const { ownerId, show } = openCatalog(request)
    return { success: true, data: show(needProduct(ownerId, request)) }
  })

  api.post('/commerce/products', (request) => {
    const ownerId = sellerOf(request)
    return announce('record.created', products.create({ ...readForm(bodyOf(request).sent), ownerId }))
  })

  api.put('/commerce/products/:id', (request: IdRequest) => {
    const before = needProduct(sellerOf(request), request)
    const { sent } = bodyOf(request)
    const form = readForm(sent)
    // A new description keeps the Stripe price, while a change from monthly to yearly drops it,
    // and the product must be synced again.
    const stripePriceId = hasSameTerms(before, form) ? before.stripePriceId : undefined
    // If the page sends the stock count that it has loaded, the seller hasn't changed it. Sales may
    // have changed it since, so the stored one stays.
    const isStockUntouched = 'seenStockCount' in sent && sent.seenStockCount === sent.stockCount
    // If the page loaded 10 and 3 were sold since, sending 10 with a seen count of 10 keeps the
    // stored 7. Sending 12 with a seen count of 10 stores 12.
    const stockCount = isStockUntouched ? before.stockCount : form.stockCount
    const after = products.update(before.id, { ...form, stockCount, stripePriceId })
    // Only a new currency can cause a mix. The change is saved all the same, and the names are
    // just reported to the page.
    const mixedCheckouts = after.currency === before.currency ? [] : checkoutsMixing(platform, after)
    return { ...announce('record.updated', after), mixedCheckouts }
  })

  api.delete('/commerce/products/:id', (request: IdRequest) => {
    // Read before the removal, because the event and the answer still need the product.
    const product = needProduct(sellerOf(request), request)
    products.remove(product.id)
    return announce('record.deleted', product)
  })

  api.post('/commerce/products/:id/sync-stripe', (request: IdRequest) => {
    const ownerId = sellerOf(request)
    // An existing price id is kept, so syncing again changes nothing. A new one is made only if
    // there is none.
    const { id, stripePriceId = `price_${records.nextId()}` } = needProduct(ownerId, request)
    // Stands before the update, so that a refusal leaves the product as it was.
    needPaymentAccount(platform, ownerId)
    return announce('record.updated', products.update(id, { stripePriceId }))
  })
}
