/*
 * Gives staff a short-lived link to a payee's tax form and records that they have checked it. The
 * first route seals the file key, the sign-in and an end time into a token, and `taxFormFileRoute`
 * opens that token and sends the file. The `uploadedAt` returned with the link must come back with
 * the check, which ties the check to one upload.
 */
import type { FastifyInstance } from 'fastify'
import { text } from '@/lib/language/text'
import { queryOf } from '../../ground/http/fields'
import { notFound, Refusal } from '../../ground/refusal'
import { PAYOUTS } from '../../partners/ledger/payouts'
import { AFFILIATES } from '../../partners/referrals/affiliates'
import type { Platform } from '../../platform'
import { headersOfFile } from '../../services/files/fileTypes'
import { findCaller } from '../../workspace/recordings/files/videoAddress'
import { hasStaffRight, needOthers } from '../guard/staffRights'
import type { StaffRoutes } from '../guard/staffRoutes'
import { auditNoteOn } from './auditWords'

/**
 * Sealing and opening must name the same purpose, so both routes take it from here.
 */
const PURPOSE = 'tax form'
const LINK_LIFE_MS = 5 * 60_000

/** A new tab sends no token, so the link says whose it is. */
interface Pass {
  fileKey: string
  signInId: string
  until: number
}

/** The signed form of a request's payee: staff open it, and say that they have checked it. */
export function taxFormRoutes(routes: StaffRoutes, platform: Platform) {
  const { records, clock, seals } = platform
  const affiliates = records.of(AFFILIATES)

  // Goes from the payout to its owner and on to the owner's affiliate record, so the form is the
  // member's current one, not a copy kept with the request.
  function needForm(payoutId: string) {
    const { ownerId } = records.of(PAYOUTS).need(payoutId)
    const affiliate = affiliates.find({ ownerId })
    if (!affiliate?.tax) throw notFound(text('This member has not uploaded a tax form.'))
    return { id: affiliate.id, ownerId, tax: affiliate.tax }
  }

  // Needs "write" although it only reads, because the file route demands that right too: a
  // viewer's link would be refused there.
  routes.read(
    '/payout-requests/:id/tax-form',
    ({ param, staff }) => {
      const { fileKey, uploadedAt } = needForm(param('id')).tax
      const pass: Pass = { fileKey, signInId: staff.signIn.id, until: clock.now() + LINK_LIFE_MS }
      return {
        data: { url: `${platform.origin}/api/tax-form?token=${seals.seal(PURPOSE, pass)}`, uploadedAt },
      }
    },
    'write',
  )

  routes.change(
    'POST',
    '/payout-requests/:id/tax-form/checked',
    { action: 'platform.payout.review' },
    ({ staff, param, body }) => {
      const { id, ownerId, tax } = needForm(param('id'))
      needOthers(staff, ownerId)
      // Tested before `checkedAt`, so a page that still shows the old upload gets a 409 even if a
      // colleague has already checked the new one.
      if (body.text('uploadedAt') !== tax.uploadedAt)
        throw new Refusal(409, text('The member has uploaded a newer tax form. Open it and check again.'))
      // A repeated check keeps the time of the first and adds no audit entry.
      if (tax.checkedAt) return { audit: null }
      affiliates.update(id, { tax: { ...tax, checkedAt: clock.isoNow() } })
      return { audit: auditNoteOn(platform, 'payout', ownerId, 'Checked the tax form') }
    },
  )
}

/**
 * Sends a tax form by its link. The link works for five minutes, while the staff member is signed
 * in and has the right.
 */
export function taxFormFileRoute(api: FastifyInstance, platform: Platform) {
  const { seals, clock, files } = platform
  api.get('/tax-form', (request, reply) => {
    const pass = seals.open<Pass>(PURPOSE, queryOf(request).text('token'))
    // The sign-in and the right are looked up at download time, so a link stops working early if
    // either is gone. Each failed step ends in the same 404.
    const caller = pass && pass.until > clock.now() && findCaller(platform, pass.signInId)
    const file = caller && hasStaffRight(caller.user, 'write') && files.find(pass.fileKey)
    if (!file) throw notFound('This link has expired. Reload the payout runs and open the tax form again.')
    // The two `false` options keep `sendFile` from setting its own content type and cache headers
    // over those given here.
    return reply
      .headers({
        ...headersOfFile(file.key),
        'Cache-Control': 'no-store',
        'Content-Disposition': 'attachment',
      })
      .sendFile(file.key, files.folder, { contentType: false, cacheControl: false })
  })
}
