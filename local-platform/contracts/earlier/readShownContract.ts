import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { type AnyRecord, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { digestOf } from '../../ground/oneTimeSecrets'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { contentTypeOf } from '../../services/files/fileTypes'
import { loadWithin } from '../../services/web-pages/limitLoading'
import { openPage, readPage } from '../../services/web-pages/openPage'
import { copyDocument, keepShownFile } from '../shownFiles'
import { UPLOADED_CONTRACTS } from './uploadedContracts'

/** An uploaded contract as its signer is shown it. */
export interface ShownContract {
  /** The contract's own file on this platform, which never changes. */
  fileUrl: string
  fileKey: string
  fileSha256: string
  /** A digest of the file and of the names that the signer sees. */
  digest: string
}

const SITE_WAIT_MS = 15_000
/** By the first three bytes of a file. */
const ENDINGS = new Map([
  ['%PD', '.pdf'],
  ['\x89PN', '.png'],
  ['\xff\xd8\xff', '.jpg'],
])

/** No SVG: one file can show different words on a phone and on a desktop. */
const SIGNABLE = ['application/pdf', 'image/png', 'image/jpeg']

const fetchDocument = ({ faults, files }: Platform, address: string, ownerId: string | null, ip: string) =>
  loadWithin({ ip, timeoutMs: SITE_WAIT_MS }, async ({ signal, add }) => {
    const page = await openPage(faults, address, signal)
    const content = await readPage(page, add)
    const ending = ENDINGS.get(content.toString('latin1', 0, 3))
    if (page.status !== 200 || !ending) throw new Error(`There is no document at ${address}.`)
    return files.save(`Document${ending}`, content, ownerId)
  })

/** The contract's own file. A document that lies elsewhere could change once it was read or signed, so it is copied. */
async function ownFileOf(platform: Platform, { ownerId, fileUrl }: Stored<AnyRecord>, ip: string) {
  const { files } = platform
  const address = textOf(fileUrl)
  const known = files.findByUrl(address)
  if (known && !SIGNABLE.includes(contentTypeOf(known.key)))
    throw badRequest(
      text("Use a PDF, JPG, or PNG. Word documents can't be signed in-app. Convert to PDF first."),
    )
  if (known?.ownerId === ownerId && known.ownerId) return known
  const copy = known ? copyDocument(platform, known, ownerId) : fetchDocument(platform, address, ownerId, ip)
  return copy.catch(() => {
    throw new Refusal(
      502,
      text(
        'The document could not be opened at its address. It has to be uploaded, and the contract sent again.',
      ),
    )
  })
}

/**
 * What the signer of a contract is shown; what they sign must have the same digest. `ip` is the address
 * of whoever asks.
 */
export async function readShownContract(
  platform: Platform,
  contract: Stored<AnyRecord>,
  ip: string,
): Promise<ShownContract> {
  const { files, records } = platform
  const file = await keepShownFile(platform, await ownFileOf(platform, contract, ip))
  const fileUrl = files.urlOf(file)
  const contracts = records.of(UPLOADED_CONTRACTS)
  // The host gets the signer's file, too, unless they have chosen another one meanwhile.
  if (fileUrl !== contract.fileUrl && contracts.get(contract.id)?.fileUrl === contract.fileUrl)
    contracts.update(contract.id, { fileUrl })
  const hash = createHash('sha256')
  await pipeline(createReadStream(files.pathOf(file)), hash)
  const fileSha256 = hash.digest('hex')
  const digest = digestOf(JSON.stringify([fileSha256, textOf(contract.name), textOf(contract.fileName)]))
  return { fileUrl, fileKey: file.key, fileSha256, digest }
}
