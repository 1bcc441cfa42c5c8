import { createLive } from '@/lib/live/Live'
import type { Checkout } from './Checkout'

/** The checkout that this person is filling in. The exit page shows it if the session ends meanwhile. */
export const unfinishedCheckout = createLive<Checkout | null>(null)
