import { randomUUID } from 'node:crypto'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import {
  CONTRACT_PROPOSAL_MAX_LENGTH,
  CONTRACT_SIGNATURE_PNG_MAX_BYTES,
  isCommandKey,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractCommandReceipt, SignatureImageReceipt } from '@protocol/contracts/records'
import { recordOf } from '@protocol/fields'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { upTo } from '../../ground/http/bodyLimits'
import type { Platform } from '../../platform'
import { CONTRACT_FILES, findFile, keepFile, sendFile, sha256Of } from '../contractFiles'
import { changeCopy } from '../copies/changeCopy'
import { type CopyEvent, copyStatusOf } from '../copies/copyLife'
import {
  drawnDigestsOf,
  hasWrittenTerms,
  type Party,
  type SigningRoad,
  type StoredCopy,
} from '../copies/copyRecord'
import { whyCannotSignNow } from '../copies/lostSigner'
import { showRecipientView } from '../copies/showCopy'
import { ensureFinalPdf, sendDocumentPdf, sendFinalPdf } from '../copies/signedPdfs'
import { hasPlainDots } from '../readPng'
import { readSent, refusal, refuseUnless } from '../refusals'
import { bytesOf, once, paramOf } from '../requests'
import { isUsablePng } from './isUsablePng'
import { isVisiblePng } from './isVisible'
import { readSignature } from './readSignature'

/** Somebody who has proved that they sign a role of a copy. */
export interface Signer {
  copy: StoredCopy
  party: Party
  road: SigningRoad
  accountEmail?: string
}

/** How one road finds the signer of a request; it throws the refusal for anybody else. */
export type NeedSigner = (request: FastifyRequest) => Signer

/** For each signer of a revision. */
const MAX_UPLOADS = 20
/** The size of the signing page's pad. Larger pictures could make the signed PDF too large. */
const MAX_PIXELS = 640 * 240

const COMMAND = read.shape({
  // A host's command has no type.
  type: read.absentAs('sign', read.choice(['sign', 'propose'])),
  requestKey: read.passing(isCommandKey),
  revision: read.wholeNumber(0),
  value: read.passedOn(),
  readSignatures: read.optional(read.wholeNumber(0)),
})

/**
 * The pictures that a signer has uploaded. They outlast a renewed link: its signer may be trying
 * again after a lost answer.
 */
const imagesOf = ({ copy, party }: Signer) =>
  ({
    ownerId: copy.ownerId,
    purpose: 'signature',
    uploader: `${copy.id} ${party.roleId} ${copy.revision} ${party.email ?? ''}`,
  }) as const

function needTurn(platform: Platform, { copy, party }: Signer) {
  const reason = whyCannotSignNow(platform, copy, party.roleId)
  if (reason) throw refusal(reason)
  // Staff disable an account that does harm: nobody signs with it, not even in a room that its team still runs.
  refuseUnless(!isShutOut(platform, copy.ownerId), 'copy_locked')
}

async function keepSignatureImage(
  platform: Platform,
  signer: Signer,
  bytes: Buffer,
): Promise<SignatureImageReceipt> {
  const images = imagesOf(signer)
  let image = findFile(platform, images, sha256Of(bytes))
  if (!image) {
    needTurn(platform, signer)
    refuseUnless(platform.records.of(CONTRACT_FILES).count(images) < MAX_UPLOADS, 'signature_upload_limit')
    const isSound = isUsablePng(bytes, MAX_PIXELS) && hasPlainDots(bytes) && isVisiblePng(bytes)
    refuseUnless(isSound, 'invalid_signature_png')
    image = await keepFile(platform, images, 'signature.png', bytes)
  }
  return { storageKey: `signatures/${image.id}`, sha256: image.sha256, mimeType: 'image/png' }
}

/** Answers with a drawn signature that stands on the copy. */
export function sendSignatureImage(
  platform: Platform,
  reply: FastifyReply,
  copy: StoredCopy,
  sha256: string,
) {
  const isOnCopy = drawnDigestsOf(copy).includes(sha256)
  const image = isOnCopy && findFile(platform, { ownerId: copy.ownerId, purpose: 'signature' }, sha256)
  refuseUnless(image, 'file_not_found')
  return sendFile(platform, reply, image)
}

function eventOf(
  platform: Platform,
  signer: Signer,
  command: ReturnType<typeof COMMAND>,
  address: string,
): CopyEvent {
  const { copy, party, road, accountEmail } = signer
  const { type, revision, value, readSignatures } = command
  if (type === 'propose') {
    const text = readSent(
      read.filledText(CONTRACT_PROPOSAL_MAX_LENGTH),
      recordOf(value).text,
      'invalid_command',
    )
    return { type, revision, roleId: party.roleId, proposalId: randomUUID(), text }
  }
  // Checked first, because values for another revision would be refused for a misleading reason.
  refuseUnless(revision === copy.revision, 'revision_changed')
  needTurn(platform, signer)
  // Nobody signs what somebody else has written since they opened the page.
  const unread = readSignatures === undefined ? [] : copy.signatures.slice(readSignatures)
  refuseUnless(!unread.some((signature) => hasWrittenTerms(copy, signature)), 'revision_changed')
  const hasUploaded = (sha256: string) => findFile(platform, imagesOf(signer), sha256) !== null
  const signing = {
    roleId: party.roleId,
    road,
    accountEmail,
    address,
    now: platform.clock.now(),
    hasUploaded,
  }
  const unseen = unread.map(({ legalName }) => legalName)
  const signature = readSignature(value, copy, signing)
  return { type, revision, signature: unseen.length > 0 ? { ...signature, unseen } : signature }
}

/** Signs or proposes, once for each key. */
function runCommand(
  platform: Platform,
  signer: Signer,
  sent: unknown,
  address: string,
): ContractCommandReceipt {
  const { records, clock } = platform
  const { copy, party } = signer
  const command = readSent(COMMAND, sent, 'invalid_command')
  const { readSignatures: _, ...asked } = command
  const { type, requestKey, revision } = asked
  // A user may hold two roles: the repeat of the first signature must not sign the second.
  const scope = `${copy.id} ${party.userId ?? party.roleId}`
  return once(platform, { ownerId: copy.ownerId, scope, key: requestKey, asked }, () => {
    const changed = changeCopy(platform, copy.id, eventOf(platform, signer, command, address))
    return {
      id: records.nextId(),
      requestKey,
      type,
      revision,
      status: copyStatusOf(changed, clock.now()),
      at: changed.updatedAt,
    }
  })
}

/** What every road of signing offers below `path`: the document, the drawn signatures, and the commands. */
export function signingRoutes(
  api: FastifyInstance,
  platform: Platform,
  path: string,
  needSigner: NeedSigner,
) {
  api.get(`${path}/document-pdf`, (request, reply) =>
    sendDocumentPdf(platform, reply, needSigner(request).copy),
  )

  api.get(`${path}/signature-image/:sha256`, (request, reply) =>
    sendSignatureImage(platform, reply, needSigner(request).copy, paramOf(request, 'sha256')),
  )

  api.post(
    `${path}/signature-image`,
    upTo(CONTRACT_SIGNATURE_PNG_MAX_BYTES, { guestsToo: true }),
    (request) => keepSignatureImage(platform, needSigner(request), bytesOf(request)),
  )

  api.post(`${path}/commands`, (request) =>
    runCommand(platform, needSigner(request), request.body, request.ip),
  )
}

/** All that the signing page asks below `path`, by a link or in a room. */
export function recipientRoutes(
  api: FastifyInstance,
  platform: Platform,
  path: string,
  needSigner: NeedSigner,
) {
  signingRoutes(api, platform, path, needSigner)

  for (const viewPath of [path, `${path}/status`]) {
    api.get(viewPath, (request) => {
      const { copy, party } = needSigner(request)
      ensureFinalPdf(platform, copy)
      return showRecipientView(platform, copy, party)
    })
  }

  api.get(`${path}/final-pdf`, (request, reply) => sendFinalPdf(platform, reply, needSigner(request).copy))
}
