/*
 * Takes a visitor through linking a Stripe account, adding a product and reaching a payment page.
 * The first two start from the products tab, the last from whatever page is showing.
 */
import { expect, type Page } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** What sellers and buyers do. */
export const sellingVerbs = (visitor: Visitor) => ({
  async connectsStripe() {
    await visitor.opens('/Dashboard?tab=products')
    await visitor.presses('Connect Stripe')
    await visitor.presses(/Already have Stripe/)
    await visitor.presses('Authorize on Stripe')
    await visitor.presses('Allow')
    await visitor.reads('Stripe is connected (Standard account via OAuth).')
  },

  async addsProduct(name: string, price: string, downloadUrl = '') {
    await visitor.opens('/Dashboard?tab=products')
    // Playwright refuses to click a locator that matches several buttons, so the first match is
    // taken.
    await visitor.button('Add Product').first().click()
    await visitor.fills('Name *', name)
    await visitor.fills('Price *', price)
    await visitor.fills('Download URL (digital)', downloadUrl)
    await visitor.presses('Create Product')
    await visitor.reads('Product created')
  },

  /** Presses a button that opens a payment page, and returns that page. */
  async opensPaymentPage(press: () => Promise<void>): Promise<Page> {
    // The wait is listed before the press, so it already listens when the tab opens; awaiting the
    // press first could miss the event.
    const [tab] = await Promise.all([visitor.context.waitForEvent('page'), press()])
    await expect(tab.getByText('stand-in on this machine')).toBeVisible()
    return tab
  },
})
