/*
 * Counts visits through affiliate links: one route checks the slug, stores a click with its
 * destination and answers with the click's id.
 */
import { badRequest } from '../ground/refusal'
import { queryOf } from '../http/fields'
import type { Family } from '../platform'

interface ReferralClick {
  slug: string
  /** The page that the link led to, such as "whitelabel". */
  destination: string
}

export const referralsFamily: Family = {
  routes(api, { records }) {
    api.get('/affiliate/redirect', (request) => {
      const query = queryOf(request)
      // Trimmed and lowercased before the check, so "  Clay-7 " is stored as "clay-7"; blanks
      // alone are refused.
      const slug = query.text('slug').trim().toLowerCase()
      if (!/^[a-z0-9-]{1,50}$/.test(slug)) throw badRequest('This is no referral code.')
      const clicks = records.of<ReferralClick>('referral-click')
      return { success: true, click_id: clicks.create({ slug, destination: query.text('dest') }).id }
    })
  },
}
