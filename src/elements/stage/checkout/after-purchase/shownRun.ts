import { createLive } from '@/lib/live/Live'
import type { PostPurchaseRun } from './PostPurchaseRun'

/** What follows this page's last purchase. It lives apart from the checkout, which may leave the stage meanwhile. */
export const shownRun = createLive<PostPurchaseRun | null>(null)
