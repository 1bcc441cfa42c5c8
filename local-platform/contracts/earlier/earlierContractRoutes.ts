/*
 * Has an uploaded contract signed by one person through a secret link. Sending replaces the
 * contract's links with two new ones, mails one and returns the other; opening a link checks it
 * against the contract's present state. Reading the file takes time, so sending and signing both
 * run their checks before the read and again after it, and write only then. A signature stores its
 * evidence, announces the change and queues the mails in one transaction. Deleting a contract
 * takes its links along.
 */
import { extname } from 'node:path'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isEmailAddress } from '@protocol/emailAddress'
import { type AnyRecord, cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { countInvitation, isShutOut } from '../../accounts/invites/mailLimits'
import { findColleague } from '../../accounts/users/colleagues'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { KB } from '../../ground/http/bodyLimits'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import { brandNameOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { type EntityRequest, needEntity, openEntity } from '../../workspace/entities/entitiesFamily'
import { mayByRole, reachOf } from '../../workspace/entities/entityReach'
import { readSignatureMark } from '../element/readSignatureMark'
import { withChanges } from '../element/storedContracts'
import { readShownContract, type ShownContract } from './readShownContract'
import { needUnlocked, UPLOADED_CONTRACTS } from './uploadedContracts'

/** A link by which an uploaded contract can be signed. */
interface SignerLink {
  contractId: string
  /**
   * Only the digest is kept. The token itself exists just in the address, so a lost link is
   * replaced, not looked up.
   */
  tokenDigest: string
  signerName: string
  /**
   * In normalized form, because openLink compares it with the address of the contract's first
   * signer.
   */
  signerEmail: string
  /**
   * In milliseconds. At this very moment the link has already expired.
   */
  expiresAt: number
  /**
   * This link was only mailed to the signer, so a signature by it proves their address. The link
   * that the host passes on proves nothing.
   */
  isMailed?: boolean
  /** Who got the link to pass on. It ends when they leave the team; the mailed one goes on. */
  passedOnBy?: string
}

type LinkRequest = FastifyRequest<{ Params: { token: string } }>

const SIGNER_LINKS = recordKind<SignerLink>('contract-signer-link', ['tokenDigest', 'contractId'])
/**
 * The mail's small print states the same 14 days in words, so the two have to change together.
 */
const LINK_LIFETIME_MS = 14 * 24 * 60 * 60 * 1000
const SIGNED_BY_VISITORS = { bodyLimit: 300 * KB, config: { isLargeForGuests: true, isOpenToVisitors: true } }

/**
 * Only the first signer takes part in this signing; sign carries any others along unchanged.
 */
const firstSignerOf = (contract: AnyRecord) => recordOf(listOf(contract.signers)[0])
const nameOf = (contract: AnyRecord) => textOf(contract.name) || 'Untitled contract'
const alreadySigned = () => new Refusal(409, 'This contract has already been signed.')

/** Makes a contract's links, in place of any earlier ones: one for the signer's mail, and one that its sender can pass on. */
function createSignerLinks(
  { records, clock, origin }: Platform,
  { id: contractId, ownerId }: Stored<AnyRecord>,
  signer: Pick<SignerLink, 'signerName' | 'signerEmail'>,
  senderId: string,
) {
  const links = records.of(SIGNER_LINKS)
  const expiresAt = clock.now() + LINK_LIFETIME_MS
  const create = (use: Pick<SignerLink, 'isMailed' | 'passedOnBy'>) => {
    const token = newSecret()
    links.create({ ...signer, ...use, ownerId, contractId, tokenDigest: digestOf(token), expiresAt })
    return `${origin}/contracts/sign/${token}`
  }
  // Removal and creation belong together: a failure between them would leave the contract without
  // a working link.
  return records.transaction(() => {
    links.removeWhere({ contractId })
    return { mailed: create({ isMailed: true }), passedOn: create({ passedOnBy: senderId }) }
  })
}

/**
 * Runs twice for each sending, before and after the file is read, so it must change nothing.
 */
function needSendable(platform: Platform, request: EntityRequest) {
  const { rule, caller, kind } = openEntity(platform, request, 'contract')
  const id = bodyOf(request).text('contractId')
  const contract = kind.find({ id, ...reachOf(platform, rule, caller, 'change') })
  // Gives the same refusal for a contract that doesn't exist, is out of reach, or may not be
  // changed by this role, so the answer doesn't tell them apart.
  if (!contract || !mayByRole(rule, caller, 'change')) throw notFound()
  needUnlocked(contract)
  if (contract.status !== 'sent') throw badRequest('Mark this contract as Sent to enable signing.')
  if (!contract.fileUrl) throw badRequest('No file attached to this contract.')
  return { contract, caller }
}

async function sendSignerLink(platform: Platform, request: EntityRequest) {
  // The result is dropped. A file that can't be read fails here, before an invitation is counted,
  // earlier links are removed or a mail is queued.
  await readShownContract(platform, needSendable(platform, request).contract, request.ip)
  // Checked anew, since the contract may have been edited or signed during the read. Nothing below
  // waits, so no other request comes between this check and the new links.
  const { contract, caller } = needSendable(platform, request)
  const body = bodyOf(request)
  const signerEmail = normalizeEmail(body.text('signerEmail'))
  // The address has to be that of the contract's own first signer, or openLink would refuse the
  // new link at once.
  if (!isEmailAddress(signerEmail) || signerEmail !== normalizeEmail(textOf(firstSignerOf(contract).email)))
    throw badRequest('A valid signer email is required before this contract can be sent for signature.')

  const signerName = cutText(body.text('signerName').trim(), 200)
  // Comes before the transaction, so that a refusal here leaves the earlier links as they are.
  countInvitation(platform, contract.ownerId, signerEmail)
  return platform.records.transaction(() => {
    const { mailed, passedOn } = createSignerLinks(
      platform,
      contract,
      { signerName, signerEmail },
      caller.user.id,
    )
    const fromName = senderName(caller.user)
    platform.outbox.send(
      letter({
        to: signerEmail,
        fromName,
        subject: `Please sign: ${nameOf(contract)}`,
        lines: [`${fromName} asks you to review and sign "${nameOf(contract)}".`],
        links: [{ label: 'Review and sign', address: mailed }],
        smallPrint: 'The link is yours alone, and works for 14 days.',
      }),
    )
    // Just the passed-on address is returned. If the mailed one appeared here, isMailed would no
    // longer say that the signer's mailbox was reached.
    return { signerUrl: passedOn, emailSent: true }
  })
}

/**
 * A link ends when its time is up, when the contract goes back to a draft, and when it gets another signer. One that was
 * passed on ends when its sender leaves the team, too: they may have kept it.
 */
function openLink(platform: Platform, request: LinkRequest) {
  const { records, clock } = platform
  const link = records.of(SIGNER_LINKS).find({ tokenDigest: digestOf(request.params.token) })
  const contract = link && records.of(UPLOADED_CONTRACTS).get(link.contractId)
  // One refusal for several causes, so the page can't tell an unknown link from a replaced one.
  const invalid = notFound('This signing link is no longer valid.')
  if (!link || !contract || normalizeEmail(textOf(firstSignerOf(contract).email)) !== link.signerEmail)
    throw invalid
  if (link.passedOnBy && !findColleague(platform, contract.ownerId ?? '', link.passedOnBy)) throw invalid
  // Comes before the expiry test, so a repeated signature still gets its answer after the 14 days.
  if (contract.status === 'signed') return { link, contract, isSigned: true }
  if (contract.status === 'expired' || link.expiresAt <= clock.now())
    throw new Refusal(410, 'This signing link has expired.')
  // Staff disable an account that does harm: nobody signs anything more with it.
  if (contract.status !== 'sent' || isShutOut(platform, contract.ownerId)) throw invalid
  return { link, contract, isSigned: false }
}

async function sign(platform: Platform, request: LinkRequest) {
  const { records, clock, outbox, events } = platform
  const body = bodyOf(request)
  const name = cutText(body.needText('signerName', 'Add your name before signing.'), 200)
  const mark = readSignatureMark(body.text('signatureData'), body.text('signatureType'))
  if (!mark) throw badRequest('Please provide a signature')
  const before = openLink(platform, request)
  // The same signature again is a retry after a lost answer.
  if (before.isSigned && firstSignerOf(before.contract).signature_data === mark.data) return
  if (before.isSigned) throw alreadySigned()
  const shown = await readShownContract(platform, before.contract, request.ip)

  // Reading the file took a moment, in which the contract may have been signed or changed.
  const { link, contract, isSigned } = openLink(platform, request)
  if (isSigned) throw alreadySigned()
  // The file is compared with the one just read, and the names with those from before the read,
  // since the signer's page shows them too.
  const isUnchanged =
    contract.fileUrl === shown.fileUrl &&
    contract.name === before.contract.name &&
    contract.fileName === before.contract.fileName
  // The page got this digest from the GET route and sends it back, which ties the signature to the
  // document that was displayed.
  if (!isUnchanged || body.text('documentDigest') !== shown.digest)
    throw new Refusal(409, text('The document has changed. Reload this page to review it before you sign.'))
  const signer = firstSignerOf(contract)
  const signedAt = new Date(clock.now()).toISOString()
  // The document's digest comes from the read above, not from the request, and is_address_proved
  // is true only for the mailed link.
  const evidence = {
    name,
    signature_data: mark.data,
    signature_type: mark.method,
    ip_address: request.ip,
    signed_at: signedAt,
    document_sha256: shown.fileSha256,
    is_address_proved: link.isMailed === true,
  }
  const signers = [withChanges(signer, evidence), ...listOf(contract.signers).slice(1)]
  // An error in a later step, even in a mail, keeps the contract from being stored as signed.
  records.transaction(() => {
    platform.files.keepForGood(shown.fileUrl, contract.ownerId)
    records.of(UPLOADED_CONTRACTS).update(contract.id, { status: 'signed', signedAt, signers })
    const ownerId = contract.ownerId ?? ''
    events.announce('record.updated', ownerId, { kind: 'contract', id: contract.id })
    // An owner whose record is missing gets no mail, but the signature still counts.
    const to = records.of(USERS).get(ownerId)?.email
    const lines = [
      `${cleanPersonName(name, 200)} has signed "${nameOf(contract)}". You find it under Monetize → Contracts.`,
    ]
    const fromName = brandNameOf(platform, ownerId)
    if (to) outbox.send(letter({ to, fromName, subject: `Contract Signed: ${nameOf(contract)}`, lines }))
    mailSignedDocument(platform, contract, shown, { name, to: link.signerEmail })
  })
}

/** Mails the document to the named signer, also in case somebody else has used their link. */
function mailSignedDocument(
  platform: Platform,
  contract: AnyRecord,
  { fileKey, fileSha256 }: ShownContract,
  { name, to }: { name: string; to: string },
) {
  // The small print gives the digest that the evidence holds as document_sha256, so the signer can
  // compare the attachment with it. Without a file name, a key that ends in .pdf gives
  // Contract.pdf.
  platform.outbox.send(
    letter({
      to,
      fromName: brandNameOf(platform, textOf(contract.ownerId)),
      subject: `Signed: ${nameOf(contract)}`,
      lines: [
        `${cleanPersonName(name, 200)} has signed "${nameOf(contract)}". The document is attached; keep it for your records.`,
      ],
      smallPrint: `SHA-256 of the document: ${fileSha256}`,
      files: [{ name: textOf(contract.fileName) || `Contract${extname(fileKey)}`, key: fileKey }],
    }),
  )
}

/** Uploaded contracts with one signer: their lock, their link, and the signing by that link. */
export function earlierContractRoutes(api: FastifyInstance, platform: Platform) {
  api.delete('/entities/contract/:id', (request: EntityRequest) => {
    const { kind, record, ownerId } = needEntity(platform, request, 'remove', 'contract')
    // Comes before the removals, so that a refusal leaves both the contract and its links in
    // place.
    needUnlocked(record)
    kind.remove(record.id)
    platform.records.of(SIGNER_LINKS).removeWhere({ contractId: record.id })
    platform.events.announce('record.deleted', ownerId, { kind: 'contract', id: record.id })
    return { success: true }
  })

  api.post('/contract/local-signature/send', async (request: EntityRequest) => ({
    success: true,
    data: await sendSignerLink(platform, request),
  }))

  api.get('/contract/public-sign/:token', async (request: LinkRequest, reply) => {
    const { link, contract, isSigned } = openLink(platform, request)
    if (isSigned) throw alreadySigned()
    const { fileUrl, digest: documentDigest } = await readShownContract(platform, contract, request.ip)
    const { name, fileName } = contract
    const { signerName, signerEmail } = link
    // The answer holds the signer's name and address, and is no longer given once the contract is
    // signed, so no cache may keep it.
    void reply.header('Cache-Control', 'no-store')
    const expiresAt = new Date(link.expiresAt).toISOString()
    return {
      success: true,
      data: { name, signerName, signerEmail, expiresAt, fileUrl, fileName, documentDigest },
    }
  })

  api.post('/contract/public-sign/:token/submit', SIGNED_BY_VISITORS, async (request) => {
    // A repeated signature makes sign return quietly, so a retry gets the same success as the
    // first answer.
    await sign(platform, request as LinkRequest)
    return { success: true }
  })
}
