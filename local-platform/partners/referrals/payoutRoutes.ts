/*
 * Lets referrers set how they are paid, hand in a tax form, and request and list payouts.
 * Settings, forms and requests first pass a check that payouts are enabled. Settings and forms end
 * up in the affiliate record, while requests become payout records. An open payout ties these
 * together: it delays a new payment method, can lose its approval when a new form comes in, and
 * blocks a second request of the same program.
 */
import { readFile } from 'node:fs/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { choiceOf } from '@protocol/fields'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import { type PayoutProgram, TAX_FORM_LIMIT_BYTES, WALLET_PATTERN } from '@protocol/partners/payouts'
import { belongsToOrvane } from '@protocol/partners/referrals'
import { needEmail } from '../../accounts/users/newAccounts'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { bodyOf, type Fields, normalizeEmail, queryOf } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { receiveUpload } from '../../services/files/receiveUpload'
import { needEarner, needPayoutsEnabled } from '../ledger/catchUp'
import { balanceOf, lifetimeOf, toHundredths } from '../ledger/ledger'
import { needNoOpenPayout, openPayoutOf, PAYOUTS, requestPayout, showPayout } from '../ledger/payouts'
import { removeFile } from '../ledger/systemAlerts'
import {
  type Affiliate,
  affiliateOf,
  AFFILIATES,
  effectiveRunOf,
  methodFields,
  showAffiliate,
} from './affiliates'
import { readOffsetPage, summaryOf } from './programRoutes'

function needProgram(fields: Fields): PayoutProgram {
  const program = choiceOf(fields.text('kind'), ['referral', 'studio'], null)
  if (!program) throw badRequest('Choose a kind of payout.')
  return program
}

function readSettings(platform: Platform, affiliate: Affiliate, body: Fields) {
  // Somebody who belongs to Orvane and has earned no commission here has no choice of method:
  // whatever the body says, it is Rally. Once their lifetime commission is above 0, they must
  // choose like everybody else.
  const hasCommission = lifetimeOf(balanceOf(platform, affiliate.userId, 'referral')) > 0
  const method =
    belongsToOrvane(affiliate) && !hasCommission
      ? 'rally'
      : choiceOf(body.text('method'), ['paypal', 'rally'], null)
  if (!method) throw badRequest('Choose how you want to be paid.')
  const wallet = body.text('wallet').trim()
  // With PayPal the wallet may stay empty, but one that is given must still match from its first
  // to its last character, because it is saved in either case.
  if ((wallet || method === 'rally') && !new RegExp(`^${WALLET_PATTERN}$`).test(wallet))
    throw badRequest('Enter a valid Rally wallet address.')
  const paypalEmail = method === 'paypal' ? needEmail(normalizeEmail(body.text('paypalEmail'))) : undefined
  return { method, paypalEmail, wallet }
}

/** With an open request, a new method waits for the run after it. */
function saveSettings(platform: Platform, userId: string, body: Fields) {
  // Read first, because affiliateOf also applies a waiting method whose request has ended. The
  // comparison below then uses the method that counts now.
  const affiliate = affiliateOf(platform, userId)
  const settings = readSettings(platform, affiliate, body)
  const { method, paypalEmail, wallet } = settings
  // Compared with the current method and not with a waiting one. Choosing the current method again
  // therefore cancels a waiting change: `open` becomes null, and `pendingPayout` is cleared below.
  const isSame =
    method === affiliate.method &&
    (method === 'paypal' ? paypalEmail === affiliate.paypalEmail : wallet === affiliate.referralWallet)
  const open = isSame ? null : openPayoutOf(platform, userId, 'referral')
  const ofRewards = openPayoutOf(platform, userId, 'studio')
  // A rewards request is mentioned only if it goes somewhere other than the new wallet. An open
  // referral request appears here only when the method or its destination changes.
  const underWay = [open, ofRewards && ofRewards.destination !== wallet ? ofRewards : null]
  // The owner is told, because somebody else may have used an open session to change this.
  if (!isSame || wallet !== (affiliate.wallet ?? ''))
    sendSecurityNotice(platform, platform.records.of(USERS).need(userId), {
      subject: 'Your payout details have changed',
      lines: [
        `Payouts are to go to ${[paypalEmail, wallet].filter(Boolean).join(' and ')}.`,
        ...underWay.flatMap((payout) =>
          payout ? `The payout that is under way still goes to ${payout.destination}.` : [],
        ),
      ],
    })
  // The wallet itself is replaced at once, even during an open request. Only the method and its
  // destination wait in `pendingPayout`, until affiliateOf finds that no request is open.
  return platform.records.of(AFFILIATES).update(affiliate.id, {
    wallet,
    ...(!open && methodFields(settings)),
    pendingPayout: open ? { ...settings, effectiveRun: effectiveRunOf(platform, open) } : undefined,
  })
}

/** How a PDF, a JPEG and a PNG begin. */
const TAX_FORM_SIGNATURES = ['255044462d', 'ffd8ff', '89504e470d0a1a0a']

/**
 * The upload is stored before it can be checked, so each refusal after that point must remove what
 * was stored. The record changes only at the end, and a refused form leaves the earlier one in
 * place.
 */
async function saveTaxForm(platform: Platform, request: FastifyRequest, userId: string) {
  const { files, records, clock } = platform
  const rules = { field: 'file', ownerId: userId, largestBytes: TAX_FORM_LIMIT_BYTES - 1, isGuarded: true }
  const upload = await receiveUpload(request, files, rules)
  const [file, ...others] = upload.files
  // Only the first file counts. The others are removed at once, since no record would refer to
  // them.
  for (const other of others) files.remove(other)
  if (!file) throw badRequest('Please choose a file.')
  const type = choiceOf(upload.fields.form, ['w9', 'w8ben', 'w8bene'], null)
  // Eight bytes make 16 hex digits, which is the length of the longest signature. The content
  // decides, not the file's name.
  const start = (await readFile(files.pathOf(file))).toString('hex', 0, 8)
  if (
    !type ||
    file.size >= TAX_FORM_LIMIT_BYTES ||
    !TAX_FORM_SIGNATURES.some((one) => start.startsWith(one))
  ) {
    files.remove(file)
    throw badRequest('Choose a signed PDF, JPG or PNG under 10 MB.')
  }
  const { id, tax: before } = affiliateOf(platform, userId)
  return records.transaction(() => {
    // While a request is open, the form can't be changed, because its approval depends on the form
    // that staff have checked.
    const open = openPayoutOf(platform, userId, 'referral')
    // The new form is saved all the same. A pending PayPal request loses its approval, because
    // that rested on the form that is now replaced.
    if (open?.method === 'paypal' && open.status === 'pending')
      records.of(PAYOUTS).update(open.id, { approvedAt: undefined })
    // The old file goes through removeFile, so that a failure on the disk alerts staff and doesn't
    // undo the new form.
    const replaced = before && files.find(before.fileKey)
    if (replaced) removeFile(platform, replaced)
    // The whole `tax` object is replaced. A `checkedAt` from the old form is gone with it, so the
    // new one counts as unchecked.
    return records.of(AFFILIATES).update(id, { tax: { type, uploadedAt: clock.isoNow(), fileKey: file.key } })
  })
}

/**
 * Creates the request with the platform's own figures, if these are what the person saw and
 * confirmed.
 */
function requestOffered(platform: Platform, userId: string, body: Fields) {
  const program = needProgram(body)
  needNoOpenPayout(platform, userId, program)
  // The offer is worked out again from the present balance and settings, so the body can confirm
  // figures but not set them.
  const { request, missing, valueCents, feeCents } = payoutOffer(program, summaryOf(platform, userId))
  if (!request) {
    throw badRequest(missing.includes('setup') ? 'Finish payout setup.' : 'A payout needs at least $100.')
  }
  // Each field of the offer must equal the one that was sent, and a missing value equals null. If
  // the page showed 12000 cents and the balance has since become 15000, the request is refused,
  // and the person sees the new figures first.
  if (Object.entries(request).some(([name, value]) => (body.all[name] ?? null) !== (value ?? null)))
    throw new Refusal(409, 'Your payout details have changed. Check them and request again.')
  const { method, destination } = request
  // The ledger counts commissions in cents and rewards in hundredths of a unit, so only rewards
  // are converted.
  const amount = request.kind === 'referral' ? request.amountCents : toHundredths(request.units)
  return requestPayout(platform, userId, { program, amount, valueCents, feeCents, method, destination })
}

/** How a person is paid, and their requests. */
export function payoutRoutes(api: FastifyInstance, platform: Platform) {
  // Guards the routes that change something. The list of payouts asks for needEarner alone, so
  // people can still read their requests while payouts are switched off.
  const needPayee = (request: FastifyRequest) => {
    const { id } = needEarner(platform, request)
    needPayoutsEnabled(platform)
    return id
  }

  api.put('/affiliate/payout-settings', (request) => ({
    data: showAffiliate(saveSettings(platform, needPayee(request), bodyOf(request))),
  }))

  // needPayee runs before saveTaxForm is called, so nothing is received from somebody who may not
  // be paid.
  api.post('/affiliate/tax-form', async (request) => ({
    data: showAffiliate(await saveTaxForm(platform, request, needPayee(request))),
  }))

  api.get('/affiliate/payouts', (request) => {
    const ownerId = needEarner(platform, request).id
    const program = needProgram(queryOf(request))
    const page = readOffsetPage(request, (listing) =>
      platform.records.of(PAYOUTS).list({ ownerId, program }, listing).map(showPayout),
    )
    // Looked up apart from the page, so the open request is there at any offset.
    const open = openPayoutOf(platform, ownerId, program)
    return { data: { ...page, pending: open && showPayout(open) } }
  })

  api.post('/affiliate/payouts', (request) => ({
    data: showPayout(requestOffered(platform, needPayee(request), bodyOf(request))),
  }))
}
