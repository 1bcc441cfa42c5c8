import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import type { FastifyReply } from 'fastify'
import { recordKind, type Stored } from '../ground/storage/records'
import type { Platform } from '../platform'
import type { MeasuredPage } from './pdf/measurePdf'
import { FIRST_OF_PICTURES } from './pdf/preparation'

/** A file of the contracts service. It has no open address, and never changes. */
export interface ContractFile {
  purpose: 'document' | 'signature' | 'attachment' | 'signed'
  sha256: string
  size: number
  /** Its name in the platform's file store. */
  key: string
  /** Of a document. */
  pages?: MeasuredPage[]
  /** For an uploaded document: the file that signers see and sign. That file names itself here. */
  shownId?: string
  /** The version of the preparation that has written the `shownId` file. */
  shownBy?: number
  /** For a prepared file: its upload, from which later versions prepare it again. */
  uploadId?: string
  /** Of a signature: who may use it. */
  uploader?: string
}

export const CONTRACT_FILES = recordKind<ContractFile>('contract-file', ['sha256', 'uploader', 'shownId'])

type FileFacts = Pick<ContractFile, 'purpose' | 'pages' | 'shownId' | 'shownBy' | 'uploader'> & {
  ownerId: string
}

export const sha256Of = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

export const findFile = ({ records }: Platform, { ownerId, purpose, uploader }: FileFacts, sha256: string) =>
  records.of(CONTRACT_FILES).find({ sha256, ownerId, purpose, ...(uploader && { uploader }) })

/** Whether this very file is what signers are shown: a picture of each page, which looks the same in all programs. */
export const isPicture = ({ id, shownId = id, shownBy = 0 }: Stored<ContractFile>) =>
  shownId === id && shownBy >= FIRST_OF_PICTURES

/** The upload that a document is prepared from. If that is lost, the prepared file itself. */
export function findUpload({ records }: Platform, file: Stored<ContractFile>): Stored<ContractFile> {
  if (!isPicture(file)) return file
  const files = records.of(CONTRACT_FILES)
  const { id, ownerId, uploadId = '' } = file
  // Older records have no `uploadId`: only the upload names its prepared file.
  return files.get(uploadId) ?? files.list({ ownerId, shownId: id }).find((one) => one.id !== id) ?? file
}

/** Stores the bytes, unless the account has them for this purpose already: so a repeated upload changes nothing. */
export async function keepFile(
  platform: Platform,
  facts: FileFacts,
  name: string,
  bytes: Uint8Array,
): Promise<Stored<ContractFile>> {
  const sha256 = sha256Of(bytes)
  const known = findFile(platform, facts, sha256)
  if (known) return known
  const { key, size } = await platform.files.save(name, Buffer.from(bytes), facts.ownerId, {
    isGuarded: true,
  })
  return platform.records.of(CONTRACT_FILES).create({ ...facts, sha256, key, size })
}

/** Headers of every file answer: nothing keeps it, and nothing in it can run on the platform's origin. */
export const privateFileHeaders = (type: 'application/pdf' | 'image/png', sha256: string) => ({
  'Content-Type': type,
  'Content-Disposition': 'attachment',
  'Content-Security-Policy': 'sandbox',
  'X-Content-Type-Options': 'nosniff',
  'X-Content-Sha256': sha256,
})

export function sendFile({ files }: Platform, reply: FastifyReply, file: ContractFile) {
  return reply
    .headers(privateFileHeaders(file.purpose === 'signature' ? 'image/png' : 'application/pdf', file.sha256))
    .header('Content-Length', file.size)
    .send(createReadStream(files.pathOf(file)))
}
