/*
 * Completes the data of products, checkouts, auctions and contracts, using the request and a name
 * where the data has gaps. Showcases, checkouts and auctions end in the reader of their record,
 * while a contract is put together here as a plain object. Given data mostly wins over the
 * request; the starting price of an auction is the exception.
 */
import { cutText, listOf, recordOf, textOf, type AnyRecord, firstFilled } from '@protocol/fields'
import { readAuction } from '../../records/auction/auction'
import { readCheckout } from '../../records/selling/checkout'
import { normalizeProductShowcase } from '../../records/showcase/productShowcase'
import { createShowcaseProduct } from '../../records/showcase/showcaseProduct'
import { findFirstLink, nameFromUrl } from '../reading/requestLinks'
import { DOLLAR_AMOUNTS, parseDollarPrice, titleCaseWords } from '../reading/requestWords'
import { assetFileName, assetFileUrl } from './accountFile'

/** A product that is nothing but a request's words and its price. */
export function buildWendroProduct(request: string) {
  const price = parseDollarPrice(request)
  const name = request.replaceAll(DOLLAR_AMOUNTS, '').replaceAll(/product|showcase|spotlight/gi, '')
  // Amounts and the kind's own words are already out of the name, but the description keeps the
  // full request. The button depends on the price: above zero it sells, otherwise it informs.
  return createShowcaseProduct({
    name: cutText(titleCaseWords(name), 60) || 'Featured Product',
    description: request || 'Live featured offer',
    shortDescription: request || 'Live offer',
    price,
    ctaText: price > 0 ? 'Buy Now' : 'Learn More',
  })
}

export const buildWendroShowcase = (data: AnyRecord, name: string) =>
  normalizeProductShowcase({ name, ...data }, { ensureProduct: true })

export function buildWendroCheckout(data: AnyRecord, name = 'Checkout', request = '') {
  // An empty product list counts as missing. The one product then comes from the request, or from
  // the name if there is no request.
  const products = listOf(data.products).length > 0 ? data.products : [buildWendroProduct(request || name)]
  return readCheckout({ ...data, name: textOf(data.name) || name, products })
}

/**
 * The price is the one in the request, else in the item's description, else `starting_price`. An
 * estimated value is only shown if somebody has estimated one.
 */
export function buildWendroAuction(data: AnyRecord, name = 'Auction', request = '') {
  const item = recordOf(data.item)
  // The item's description is searched for a price only when the request is empty. A parsed price
  // of 0 falls through to `starting_price`.
  return readAuction({
    ...data,
    name: textOf(data.name) || name,
    description: textOf(data.description) || request,
    item: {
      ...item,
      description: item.description ?? (request || undefined),
      estimatedValue: item.estimatedValue ?? 0,
    },
    starting_price: parseDollarPrice(request || textOf(item.description)) || data.starting_price,
  })
}

/**
 * Shared by all contracts, hence the deep clone at its use: a shallow copy would let one
 * contract's edits to `fields` reach the next.
 */
const SIGNATURES = {
  enabled: true,
  type: 'both',
  fields: [
    { id: 'host', label: 'Host Signature', role: 'host', required: true },
    { id: 'guest', label: 'Guest Signature', role: 'guest', required: true },
  ],
  require_date: true,
  require_initials: false,
}

/** An agreement from a file, or else from a text. */
export function buildWendroContract(data: AnyRecord, name = 'Contract', request = '', file?: unknown) {
  const link = assetFileUrl(file) || findFirstLink(firstFilled(data.file_url, data.fileUrl, data.url))
  const fileName = firstFilled(assetFileName(file), data.file_name, data.fileName)
  // A link makes the contract static with empty content; without one it is interactive and holds
  // the request, or "Agreement: " and the name. A given mode or content outranks both. Without a
  // link the file name stays empty too, even if the data has one. Given signature settings replace
  // defaults key by key, so a given `fields` list replaces the whole list.
  return {
    name: textOf(data.name) || name,
    mode: textOf(data.mode) || (link ? 'static' : 'interactive'),
    display_mode: firstFilled(data.display_mode, data.displayMode, 'modal'),
    content: textOf(data.content) || (link ? '' : request || `Agreement: ${name}`),
    file_url: link,
    file_name: link && (fileName || nameFromUrl(link, 'Contract.pdf')),
    signatures: { ...structuredClone(SIGNATURES), ...recordOf(data.signatures) },
    integration: { provider: 'none', sync_enabled: false, ...recordOf(data.integration) },
  }
}
