import { DESKTOP_APP_ORIGIN } from '../../policies/addresses'

/**
 * Browsers don't know private schemes. So the app's pages get this address, which only exists in
 * this browser.
 */
export const STAND_IN_ORIGIN = 'https://halvo-studio-app.example'

const swapOrigin = (address: string, from: string, to: string) =>
  address === from || address.startsWith(`${from}/`) ? to + address.slice(from.length) : address

export const toBrowserAddress = (address: string) => swapOrigin(address, DESKTOP_APP_ORIGIN, STAND_IN_ORIGIN)
export const toShellAddress = (address: string) => swapOrigin(address, STAND_IN_ORIGIN, DESKTOP_APP_ORIGIN)
