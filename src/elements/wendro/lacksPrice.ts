import { readCheckout } from '../records/selling/checkout'

/** "A free ebook", "ebook for free", "ebook gratis". Not "gluten-free", nor "free-range". */
const IS_FREE = /(?:^|\b(?:an?|my|our|the|this|for|is|are) )free\b(?!-)|\bgr(?:[aá]tis|atuit[oa])\b/i
/** A number may be a price that nobody could read, and what else is named may be the free thing: shipping, or a bonus. */
const HAS_MORE = /[\d,;+&]|(?<!\p{L})(?:with|and|plus|con|com|y|e)(?!\p{L})/iu

/** Whether a checkout would give something away that the host has not plainly called free. */
export const lacksPrice = (data: unknown, prompt: string): boolean =>
  readCheckout(data).products.some(({ price }) => price <= 0) &&
  (!IS_FREE.test(prompt) || HAS_MORE.test(prompt))
