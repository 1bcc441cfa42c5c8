import { createLive } from '@/lib/live/Live'
import type { Checkout } from './Checkout'

/** By buyer and element. A checkout that closes and comes back still knows what was typed, ordered and paid. */
export const checkouts = new Map<string, Checkout>()

/** The checkout that this person is filling in. The exit page shows it if the session ends meanwhile. */
export const unfinishedCheckout = createLive<Checkout | null>(null)
