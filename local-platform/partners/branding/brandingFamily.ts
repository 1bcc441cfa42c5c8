import type { AnyRecord } from '@protocol/fields'
import { queryOf } from '../../ground/http/fields'
import type { Family } from '../../platform'
import { recordKind } from '../../ground/storage/records'

/** An agency's brand for the pages on its own domain. */
export interface AgencyBrand {
  domain: string
  isWhiteLabeled: boolean
  appName?: string
  logoUrl?: string
  faviconUrl?: string
  colors?: AnyRecord
  fontFamily?: string
  customCss?: string
}

export const AGENCY_BRANDS = recordKind<AgencyBrand>('agency-brand', ['domain'])

export const brandingFamily: Family = {
  routes(api, { records }) {
    // Asked without a session, by every page on a domain that is not the product's own.
    api.get('/users/whitelabel/resolve', (request) => {
      const domain = queryOf(request).text('hostname').trim().toLowerCase()
      const brand = records.of(AGENCY_BRANDS).find({ domain, isWhiteLabeled: true })
      if (!brand) return { success: true, data: null }
      const {
        ownerId: accountId,
        isWhiteLabeled,
        appName,
        logoUrl,
        faviconUrl,
        colors,
        fontFamily,
        customCss,
      } = brand
      const data = { accountId, isWhiteLabeled, appName, logoUrl, faviconUrl, colors, fontFamily, customCss }
      return { success: true, data }
    })
  },
  seed({ records }, { hostId, isForChecks }) {
    if (!isForChecks) return
    records.of(AGENCY_BRANDS).create({
      ownerId: hostId,
      domain: 'brand.example.com',
      isWhiteLabeled: true,
      appName: 'Northlight Live',
      colors: { primary: '#0f766e', primaryForeground: '#ffffff' },
      fontFamily: 'Sora',
    })
  },
}
