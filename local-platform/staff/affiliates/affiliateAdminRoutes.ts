/*
 * Binds the affiliate subjects to one guarded set of routes, so that they share a base path and
 * the ledger catch-up. The tax form file route is added on the bare server instead, so the options
 * given here do not reach it through `routes`.
 */
import type { FastifyInstance } from 'fastify'
import { catchUp } from '../../partners/ledger/catchUp'
import type { Platform } from '../../platform'
import { staffRoutes } from '../guard/staffRoutes'
import { affiliateRoutes } from './affiliateRoutes'
import { alertRoutes } from './alertRoutes'
import { orderRoutes } from './orderRoutes'
import { payoutReviewRoutes } from './payoutReview'
import { taxFormFileRoute, taxFormRoutes } from './taxForms'

const SUBJECTS = [affiliateRoutes, alertRoutes, orderRoutes, payoutReviewRoutes, taxFormRoutes]

/** How staff run the referral program, below `/admin/affiliates`. Every route finds the ledger up to date. */
export function affiliateAdminRoutes(api: FastifyInstance, platform: Platform) {
  const routes = staffRoutes(api, platform, {
    base: '/admin/affiliates',
    isFlat: true,
    first: () => catchUp(platform),
  })
  for (const addRoutes of SUBJECTS) addRoutes(routes, platform)
  taxFormFileRoute(api, platform)
}
