import { readCheckout } from '../records/selling/checkout'
import { withPlainAmounts } from './reading/requestWords'
import { withDigits } from './reading/spokenNumbers'

/** "A free ebook", "ebook for free", "ebook gratis". Not "gluten-free", nor "free-range". */
const IS_FREE = /(?:^|\b(?:an?|my|our|the|this|for|is|are) )free\b(?!-)|\bgr(?:[aá]tis|atuit[oa])\b/i
/** A number may be an unread price. Another item may be what is free: shipping, or a bonus. */
const HAS_MORE = /[\d,;+&]|(?<!\p{L})(?:with|and|plus|con|com|y|e)(?!\p{L})/iu

/** Whether a checkout would give something away that the host has not plainly called free. */
export const lacksPrice = (data: unknown, prompt: string): boolean =>
  readCheckout(data).products.some(({ price }) => price <= 0) &&
  (!IS_FREE.test(prompt) || HAS_MORE.test(prompt))

/** A currency that checkouts and auctions don't have: "R$ 99", "$99 CAD", "99 pesos". */
export const UNKNOWN_CURRENCY =
  /(?<!\p{L})(?!us\$)\p{L}{1,3}\$|[¥₹]|\d ?(?:yen|reais|brl|pesos|mxn|francs|chf|rupees|inr|canadian|cad|australian|aud|nzd|sgd|hkd)(?!\p{L})/iu
const NUMBERS = /(?<![\p{L}\d.,])\d+(?:[.,]\d+)*/gu
/** Words after which an amount is not the whole price. */
const NO_PRICE =
  /(?<!\p{L})(?:off|discount|save|saving|deposit|down|fee|shipping|delivery|tax|vat|worth|credit|voucher|coupon|gift card|trial|payments?|instal?lments?|descuento|ahorra|env[ií]o|cuotas?|plazos?|pagos?|señal|vale|desconto|economize|frete|parcelas?|pagamentos?|sinal|entrada)(?!\p{L})/iu

/** Whether the price may not be what the host meant. Only a request with one number is clear. */
export function mayMisreadPrice(data: unknown, prompt: string): boolean {
  const { products } = readCheckout(data)
  if (products.every(({ price }) => price <= 0)) return false
  const numbers = withDigits(withPlainAmounts(prompt)).match(NUMBERS) ?? []
  return numbers.length !== 1 || NO_PRICE.test(prompt) || UNKNOWN_CURRENCY.test(prompt)
}
