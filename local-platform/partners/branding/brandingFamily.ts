import { queryOf } from '../../ground/http/fields'
import type { Family } from '../../platform'
import { AGENCIES, findAgency } from '../agency/agencies'

export const brandingFamily: Family = {
  routes(api, { records }) {
    // Asked without a session, by every page on a domain that is not the product's own.
    api.get('/users/whitelabel/resolve', (request) => {
      const domain = queryOf(request).text('hostname').trim().toLowerCase()
      const owner = records.of(AGENCIES).find({ domain, domainVerified: true })?.ownerId
      const agency = owner && findAgency({ records }, owner)
      if (!agency) return { success: true, data: null }
      const { ownerId: accountId, name: appName, logoUrl, faviconUrl, fontFamily, supportEmail } = agency
      // An agency's accent color is used for success. In the theme, "accent" is the background of
      // hovered elements.
      const { primary, accent: success, sidebarBg } = agency.colors
      const colors = { primary, success, sidebarBg }
      return {
        success: true,
        data: {
          accountId,
          isWhiteLabeled: true,
          appName,
          logoUrl,
          faviconUrl,
          colors,
          fontFamily,
          supportEmail,
        },
      }
    })
  },
}
