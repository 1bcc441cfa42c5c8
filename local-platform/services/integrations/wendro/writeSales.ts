/*
 * Writes product cards, checkouts, auctions and contracts from a request. For the first three,
 * splitLink removes the links and withCurrency marks bare numbers that must be prices, so that the
 * later patterns only have to look for money. Products are then divided at their prices, while an
 * auction takes out its terms one by one. describeItem makes a name and a description of the words
 * that remain. A contract skips all this and keeps the request as it is.
 */
import { readAuction } from '@/elements/records/auction/auction'
import {
  AMOUNT,
  amountIn,
  parseNamedLengths,
  titleCaseWords,
  withPlainAmounts,
} from '@/elements/wendro/reading/requestWords'
import { withDigits } from '@/elements/wendro/reading/spokenNumbers'
import {
  anyOf,
  capitalizeSentence,
  clausesOf,
  nameOf,
  quotedIn,
  splitLink,
  subjectOf,
  tidy,
  tidyEnd,
  tidyEnds,
  type Written,
} from './phrases'

const MONEY = String.raw`(?:[$€£] ?${AMOUNT}|${AMOUNT} ?(?:[€£]|dollars?|bucks|euros?|pounds|usd|eur|gbp))`
/**
 * Belongs to the match, so that "$20/month" is cut out whole and productsIn can read the interval
 * from it.
 */
const PERIOD = String.raw`(?: ?(?:/|per |a |each )(?:month|mo|year|yr)\b| monthly| yearly)?`
/**
 * Meant for match, split and replaceAll. With its "g" flag, test or exec would carry a position
 * over from one call to the next.
 */
const PRICES = new RegExp(`(?:(?:priced at|costs?|price:?) )?${MONEY}${PERIOD}`, 'gi')
const CURRENCIES = [
  [/€|eur/i, 'EUR', '€'],
  [/£|pounds|gbp/i, 'GBP', '£'],
] as const

/**
 * The words before and after a number must both fit: "ebook for 12" has a price, but "dinner for 2
 * people" doesn't.
 */
const BEFORE_PRICE =
  /(?:(?:^|[\s,:])(?:at|for|from|only|just|now|costs?|price:?|is|was|charge|instead of|por|a|desde|a partir de)|[,:])\s+$/i
const AFTER_PRICE =
  /^(?:$|[,.;)]|\/| (?:each|per|an? (?:month|year|hour|day|person)|for an?|instead of|monthly|yearly|al mes|por m[eê]s)\b)/i
const PER_PERIOD = /^ ?(?:\/ ?|per |an? |al |por )(?:month|mo|year|yr|mes|mês|año|ano)\b/i
/**
 * Finds lists like "tea 3, a cake 4 and coffee 2". Each entry ends with its number. There is only
 * one way to match, so that long lists don't take forever.
 */
const PRICE_LIST = /^(?:[^:]*: )?(?:[^,\d]*\p{L} \d+(?=$|, | and ),?){2,}$/u
/**
 * A number like 2025 isn't a price by its position alone, as in "calendar for 2025".
 */
const YEAR = /^(?:19|20)\d\d$/

/** Puts a currency before the prices of a sale that has none: "masterclass at 49.90", "ebook for 12". */
function withCurrency(request: string): string {
  // Spelled and grouped amounts become plain digits first, because the patterns below expect
  // those.
  const words = withDigits(withPlainAmounts(request))
  // One price with a currency is enough to leave all other numbers alone: "3 sessions for 200€"
  // keeps its 3.
  if (new RegExp(MONEY, 'i').test(words)) return words
  const isList = PRICE_LIST.test(words)
  // The lookarounds skip times and percentages, such as "9:30" and "20%". AMOUNT must not capture,
  // or the second argument would be its group instead of the position.
  return words.replaceAll(new RegExp(`(?<![\\d.,:])${AMOUNT}(?![\\d:%])`, 'g'), (amount, at: number) => {
    const [before, after] = [words.slice(Math.max(0, at - 20), at), words.slice(at + amount.length)]
    // Any one sign is enough: a place in a price list, two decimals, a period after it, or fitting
    // words on both sides.
    const isPrice =
      isList ||
      /[.,]\d\d$/.test(amount) ||
      PER_PERIOD.test(after) ||
      (BEFORE_PRICE.test(before) && AFTER_PRICE.test(after) && !YEAR.test(amount))
    return isPrice ? `$${amount}` : amount
  })
}

/**
 * Falls back to dollars, also for an empty price.
 */
function currencyOf(price: string) {
  const [, currency = 'USD', currencySymbol = '$'] = CURRENCIES.find(([sign]) => sign.test(price)) ?? []
  return { currency, currencySymbol }
}

/** What is sold, and the host's own words about it. */
function describeItem(words: string, kindWords: RegExp) {
  // The first clause names the item and the others describe it. Clauses made only of small words
  // are empty by now and are dropped. The name can be empty, so callers need their own fallback.
  const [first = '', ...details] = clausesOf(subjectOf(words, kindWords)).map(tidyEnd).filter(Boolean)
  const name = quotedIn(words) || titleCaseWords(tidyEnds(first))
  return { name, description: capitalizeSentence(details.join(', ')) }
}

const SALE_WORDS = anyOf(
  'product (?:card|showcase|spotlight)|products?(?=:| for)|produc?to(?: destacado| em destaque)?(?=:)|showcase|spotlight|(?:check-?out|invoice)(?: (?:to sell|selling))?|(?:pago|pagamento)(?=:| de | para )|^(?:(?:i want|i.d like) to )?(?:sell|feature|highlight|show|charge|vend(?:er?|o|a))|^let (?:people|viewers|them) (?:buy|pay for)',
  'gi',
)
const FORMER_PRICE = new RegExp(String.raw`\(?(?:was|normally|usually|instead of|down from) ${MONEY}\)?`, 'i')

/** One product for each price. Without a price, a single product. */
function productsIn(request: string) {
  // The former price goes first, or "mug $30, was $50" would count as two products.
  const [formerPrice = ''] = FORMER_PRICE.exec(request) ?? []
  const words = request.replace(formerPrice, '')
  const prices = [...(words.match(PRICES) ?? [])]
  // With several prices, the words before each one describe its product, and those after the last
  // are dropped. A single price becomes a comma, so the words on both sides of it are kept as
  // clauses.
  const parts = prices.length > 1 ? words.split(PRICES).slice(0, -1) : [words.replaceAll(PRICES, ',')]
  return parts.map((part, index) => {
    const price = prices[index] ?? ''
    const { name, description } = describeItem(tidy(part).replace(/^(?:and|or|plus) /i, ''), SALE_WORDS)
    // A former price is only kept for a single product, because with several it isn't clear which
    // one it belongs to.
    return {
      name: name || 'Featured Product',
      description,
      price: amountIn(price),
      ...currencyOf(price),
      ...(formerPrice && parts.length === 1 && { compareAtPrice: amountIn(formerPrice) }),
      ...(/mo|y(?:ea)?r/i.test(price) && {
        isRecurring: true,
        recurringInterval: /mo/i.test(price) ? 'monthly' : 'yearly',
      }),
    }
  })
}

const nameOfAll = (products: readonly { name: string }[]) =>
  nameOf(products.map(({ name }) => name).join(' & '))

/**
 * Product cards. Missing prices stay empty, because 0 would read "Free". Without a link, the button
 * opens a chat.
 */
export function writeShowcase(request: string): Written {
  const { link, words } = splitLink(request)
  const products = productsIn(withCurrency(words)).map(
    ({ name, description, price, currency, compareAtPrice }) => ({
      name,
      description,
      price,
      currency,
      compareAtPrice,
      ...(link
        ? { ctaUrl: link, ctaText: price > 0 ? 'Buy Now' : 'Learn More' }
        : { ctaType: 'message_host', ctaText: 'Message Host' }),
    }),
  )
  // Without any price above 0, pricing is shown only if the request says "free".
  const showPricing = products.some(({ price }) => price > 0) || anyOf('free').test(words)
  return { name: nameOfAll(products), data: { products, layout: { showPricing } } }
}

export function writeCheckout(request: string): Written {
  const products = productsIn(withCurrency(splitLink(request).words))
  // The checkout as a whole takes the currency of its first product.
  const { currency, currencySymbol } = products[0] ?? currencyOf('')
  return { name: nameOfAll(products), data: { products, pricing: { currency, currencySymbol } } }
}

/**
 * Builds a pattern for an announcing phrase and its amount, with or without a currency. The
 * lookbehind keeps the joining word "e" from being taken out of "bike".
 */
const term = (words: string) =>
  new RegExp(
    String.raw`(?<!\p{L})(?:(?:with|and|but|con|com|y|e) )?(?:an? |una? |uma )?(?:${words})(?: price)?(?: (?:at|of|for|is|from|de|por))?:? (?:${MONEY}|${AMOUNT})`,
    'iu',
  )

/** The numbers of an auction, each by the words that announce it. Any price that is left is the opening one. */
const AUCTION_TERMS = {
  buy_now_price: term('buy (?:it )?now|compra ya|compre já|compra (?:inmediata|imediata)'),
  reserve_price: term('reserve|reserva|(?:precio|preço) (?:mínimo|de reserva)|minimum price|not below'),
  bid_increment: new RegExp(
    `${term('increments?|steps?').source}|(?:in )?${MONEY} (?:increments|steps)`,
    'iu',
  ),
  starting_price: new RegExp(
    `${term('(?:bidding |bids )?(?:start(?:s|ing)?|open(?:s|ing)?|minimum|desde|a partir|(?:precio|preço) (?:inicial|de salida))(?: bid)?').source}|${MONEY}`,
    'iu',
  ),
}
const AUCTION_LENGTH =
  /(?:(?:runs? )?for |lasting |ends in |(?<=, ))\w+ (?:minutes?|mins?|hours?)(?=$|[,.]| start)|\b\w+[ -](?:minute|min|hour)(?= (?:silent |live )?auction)/i
const AUCTION_WORDS = anyOf(
  '(?:silent |live )?auction(?: off)?|subasta(?: de)?|leilão(?: de)?|^(?:take |open |start )?bid(?:s|ding)|^sell',
  'gi',
)

export function writeAuction(request: string): Written {
  // Cut out before prices are looked for, so that the 10 in "for 10 minutes" can't become one.
  const [length = ''] = AUCTION_LENGTH.exec(request) ?? []
  let words = withCurrency(splitLink(request).words.replace(length, ' '))
  const terms: Record<string, number> = {}
  // The order of AUCTION_TERMS matters, because each phrase is removed before the next pattern
  // runs and the opening price accepts any money left. In "at $500 with a minimum price of
  // $3,000", the reserve takes 3000 first and 500 remains as the opening price.
  for (const [name, pattern] of Object.entries(AUCTION_TERMS)) {
    const [phrase] = pattern.exec(words) ?? []
    if (phrase) terms[name] = amountIn(phrase)
    if (phrase) words = words.replace(phrase, ',')
  }
  const { reserve_price: reserve = Infinity, starting_price: start } = terms
  // A reserve below the default opening price becomes the opening price too, so bidding can't
  // start above it. Without a reserve, Infinity makes the comparison fail.
  if (start === undefined && reserve < readAuction({}).starting_price) terms.starting_price = reserve
  const { name, description } = describeItem(words, AUCTION_WORDS)
  return {
    name: nameOf(name || 'Auction'),
    data: {
      ...terms,
      item: { name, description },
      auction_type: anyOf('silent').test(request) ? 'silent' : 'english',
      duration: Math.ceil(parseNamedLengths(length) / 60),
    },
  }
}

/** The agreement contains the request itself. No terms are invented. */
export const writeContract = (request: string): Written => ({
  name: nameOf(titleCaseWords(subjectOf(request, /^upload\b/gi)) || 'Contract'),
  data: { content: request },
})
