/*
 * Plugs selling into the platform as one family object, whose routes step first hands the api to
 * the modules that need it, then starts followers that work from the platform alone.
 */
import type { Family } from '../platform'
import { accountRoutes } from './account/accountRoutes'
import { followStoredCheckouts } from './orders/followStoredCheckouts'
import { awaitRefunds } from './orders/orderRefunds'
import { followOrdersInRooms } from './orders/ordersInRooms'
import { followOrderPayments } from './orders/payOrder'
import { paymentPages } from './payments/paymentPages'
import { productRoutes } from './products/products'
import { buyerRoutes } from './routes/buyerRoutes'
import { sellerRoutes } from './routes/sellerRoutes'
import { seedCommerce } from './seedCommerce'

/** Selling: the payment account, the catalog, orders with their refunds, and the stand-in payment service. */
export const commerceFamily: Family = {
  routes(api, platform) {
    accountRoutes(api, platform)
    productRoutes(api, platform)
    buyerRoutes(api, platform)
    sellerRoutes(api, platform)
    paymentPages(api, platform)
    followOrderPayments(platform)
    awaitRefunds(platform)
    followOrdersInRooms(platform)
    // Subscribes to record events: an edited checkout is shown again on stages that hold it, a
    // deleted one comes off.
    followStoredCheckouts(platform)
  },
  seed: seedCommerce,
}
