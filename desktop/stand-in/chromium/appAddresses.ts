import { DESKTOP_APP_ORIGIN } from '../../policies/addresses'

/** A browser knows no private schemes, so the app's pages live under an address that only this browser answers. */
export const STAND_IN_ORIGIN = 'https://halvo-studio-app.example'

const swapOrigin = (address: string, from: string, to: string) =>
  address === from || address.startsWith(`${from}/`) ? to + address.slice(from.length) : address

export const toBrowserAddress = (address: string) => swapOrigin(address, DESKTOP_APP_ORIGIN, STAND_IN_ORIGIN)
export const toShellAddress = (address: string) => swapOrigin(address, STAND_IN_ORIGIN, DESKTOP_APP_ORIGIN)
