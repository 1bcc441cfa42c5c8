import { API_BASE_URL } from '../settings/appParams'
import { sanitizeBrandUrl } from './sanitizeBrandUrl'

/** Where a logo or an icon is loaded from. A path is the API's, which the desktop shell reaches elsewhere. */
export function brandAssetAddress(stored: unknown): string {
  const address = sanitizeBrandUrl(stored)
  return address.startsWith('/api/') ? API_BASE_URL + address.slice('/api'.length) : address
}
