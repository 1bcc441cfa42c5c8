import { badRequest } from '../../ground/refusal'
import { bodyOf, type Fields, normalizeEmail, queryOf } from '../../ground/http/fields'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import type { Family, Platform } from '../../platform'
import { recordKind } from '../../ground/storage/records'

interface ReferralClick {
  slug: string
  /** The page that the link led to, such as "whitelabel". */
  destination: string
}

const CLICKS = recordKind<ReferralClick>('referral-click', ['slug'])

/** Who sent somebody, told before there is an account. */
interface ReferralIntent {
  email: string
  refCode: string
}

const INTENTS = recordKind<ReferralIntent>('referral-intent', ['email'])

const intentsIn = ({ records }: Pick<Platform, 'records'>) => records.of(INTENTS)

export const readReferralCode = (fields: Fields, name = 'refCode'): string => {
  const code = fields.text(name).trim().toLowerCase()
  return /^[a-z0-9-]{1,50}$/.test(code) ? code : ''
}

export const intendedReferral = (platform: Pick<Platform, 'records'>, email: string): string =>
  intentsIn(platform).find({ email })?.refCode ?? ''

/** Remembers who sent people here. */
export const referralsFamily: Family = {
  routes(api, platform) {
    const needCode = (fields: Fields, name?: string) => {
      const code = readReferralCode(fields, name)
      if (!code) throw badRequest('This is no referral code.')
      return code
    }

    api.get('/affiliate/redirect', (request) => {
      const query = queryOf(request)
      const clicks = platform.records.of(CLICKS)
      const click = clicks.create({ slug: needCode(query, 'slug'), destination: query.text('dest') })
      return { success: true, click_id: click.id }
    })

    api.post('/affiliate/intent', (request) => {
      const body = bodyOf(request)
      const intent = { email: normalizeEmail(body.text('email')), refCode: needCode(body) }
      const intents = intentsIn(platform)
      const before = intents.find({ email: intent.email })
      if (before) intents.update(before.id, intent)
      else intents.create(intent)
      return { success: true }
    })

    api.get('/outside/white-label-program', (request, reply) => {
      const code = readReferralCode(queryOf(request), 'ref')
      return sendOutsidePage(reply, {
        service: 'Product website',
        title: 'Halvo White Label Program',
        text: code ? `You were sent here by “${code}”.` : 'Run live video under your own name.',
        links: [{ label: 'Open Halvo Studio', address: '/' }],
      })
    })
  },
}
