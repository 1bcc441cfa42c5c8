/*
 * Serves signers who come with a private link instead of an account. The link is read from the
 * path and a token header, and can carry a fault, which each route treats in its own way: the
 * intro and code routes refuse it, while recovery and the request for a new link must work with an
 * expired one. A verified code gives a session, and the signing routes ask for that session in a
 * header.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isContractExpired } from '@protocol/contracts/expiry'
import type { LinkRecovery, SignerIntro } from '@protocol/contracts/records'
import { recordOf, textOf } from '@protocol/fields'
import type { Platform } from '../../platform'
import { changeCopy } from '../copies/changeCopy'
import { hasSigned } from '../copies/copyLife'
import type { Copy } from '../copies/copyRecord'
import { writerOf } from '../copyWriters'
import { refusal, refuseUnless } from '../refusals'
import { headerOf, paramOf } from '../requests'
import { hasSession, maskAddress, sendCode, sentCodeOf, verifyCode } from './emailCodes'
import { readSignerLink, type SignerLink } from './signerLinks'
import { recipientRoutes } from './signingRoutes'

const PATH = '/sign/:id'

/**
 * Shown before any code is entered, so whatever is added here can be read with the link alone.
 */
const showSender = (platform: Platform, copy: Copy) => ({
  contractName: copy.title,
  senderName: writerOf(platform, copy).name,
  senderCompany: copy.sender.company,
  brandColor: copy.sender.brandColor,
})

/** Only for an expired link. If a link was replaced, the signer has the newer one in their mail. */
const canRequestLink = ({ copy, party }: SignerLink, now: number) =>
  isContractExpired(copy.expiresAt, now) && !hasSigned(copy, party.roleId)

/** A signer's private link. It shows who asks for what; the document opens only after the email code. */
export function linkRoutes(api: FastifyInstance, platform: Platform) {
  // Hands back a link's fault instead of throwing it, so that recovery can still describe the
  // copy.
  const readLink = (request: FastifyRequest) =>
    readSignerLink(platform, paramOf(request, 'id'), headerOf(request, 'x-contract-signer-token'))

  function needCurrentLink(request: FastifyRequest) {
    const link = readLink(request)
    if (link.fault) throw refusal(link.fault)
    return link
  }

  // A signer who has proved the address may go on with a link that was replaced in the meantime.
  // Other faults stop them even with a session. The fault is reported first, so nobody is asked
  // for a code on a link that can't be used.
  recipientRoutes(api, platform, PATH, (request) => {
    const link = readLink(request)
    const isVerified = hasSession(platform, link, headerOf(request, 'x-contract-signer-session'))
    const goesOn = isVerified && link.fault === 'signer_link_changed'
    if (link.fault && !goesOn) throw refusal(link.fault)
    refuseUnless(isVerified, 'code_verification_required')
    return { copy: link.copy, party: link.party, road: 'link' }
  })

  api.get(`${PATH}/intro`, (request): SignerIntro => {
    const link = needCurrentLink(request)
    const maskedEmail = maskAddress(link.party.email)
    return { ...showSender(platform, link.copy), maskedEmail, sentCode: sentCodeOf(platform, link) }
  })

  api.post(`${PATH}/code`, (request) => sendCode(platform, needCurrentLink(request)))

  api.post(`${PATH}/code/verify`, (request) =>
    verifyCode(platform, needCurrentLink(request), textOf(recordOf(request.body).code)),
  )

  // Uses readLink, because needCurrentLink would refuse the very links that need recovery.
  api.get(`${PATH}/recovery`, (request): LinkRecovery => {
    const link = readLink(request)
    const { expiresAt, linkRequestedAt } = link.copy
    return {
      ...showSender(platform, link.copy),
      expiresAt,
      canRequest: canRequestLink(link, platform.clock.now()),
      requestedAt: linkRequestedAt,
    }
  })

  api.post(`${PATH}/request-new-link`, (request) => {
    const link = readLink(request)
    const { copy, party } = link
    // Checked before the earlier request is looked at, so somebody who has signed is refused even
    // if another signer has already asked.
    refuseUnless(canRequestLink(link, platform.clock.now()), 'copy_locked')
    // The time is kept on the copy, not by role: after one signer has asked, a second one gets the
    // same time and no further command runs.
    if (copy.linkRequestedAt) return { requestedAt: copy.linkRequestedAt, alreadyRequested: true }
    const { linkRequestedAt } = changeCopy(platform, copy.id, { type: 'requestLink', roleId: party.roleId })
    return { requestedAt: linkRequestedAt, alreadyRequested: false }
  })
}
