import { readCheckout } from '../records/selling/checkout'

/** Whether a checkout would give something away that the host never called free. */
export const lacksPrice = (data: unknown, prompt: string): boolean =>
  !/\b(?:free|gr[aá]tis|gratuit[oa])\b/i.test(prompt) &&
  readCheckout(data).products.some(({ price }) => price <= 0)
