import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { PNG } from 'pngjs'
import { CONTRACT_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import type { ContractFieldValue, ContractViewField } from '@protocol/contracts/records'
import { cutText } from '@protocol/fields'
import { writeAgreement } from '@/contracts/core/document/agreement'
import { DEFAULT_CONSENT_TEXT } from '@/contracts/core/document/contractDraft'
import { getRoleKindLabel } from '@/contracts/core/document/roles'
import { BadFile, readingFile } from '../../ground/apart/BadFile'
import type { Copy, Party, Signature, SigningRoad, StoredCopy } from '../copies/copyRecord'
import { readPng } from '../readPng'
import { Appendix, MUTED } from './Appendix'
import {
  type Box,
  drawCheckbox,
  drawFrame,
  drawSignature,
  drawText,
  drawTypedMark,
  drawWithPen,
  writeInField,
} from './drawValues'
import { type MeasuredPage, measurePdf } from './measurePdf'
import {
  concatTransformationMatrix,
  PDFDocument,
  type PDFImage,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
} from './pdfLib'
import { rewritePdf } from './preparePdf'
import { embedFontsFor, Typeface } from './Typeface'

export type PdfEdition = 'final' | 'partial' | 'superseded'

export interface PdfOrder {
  copy: StoredCopy
  edition: PdfEdition
  sourcePath: string
  /** Whether that file looks the same in all programs already. */
  isPrepared?: boolean
  pages: MeasuredPage[]
  /** The drawn signatures, by digest. */
  imagePaths: Record<string, string>
}

type Faces = Record<'sans' | 'bold' | 'serif' | 'script', Typeface>

interface Tools {
  faces: Faces
  pictures: Map<string, PDFImage>
}

const LONGEST_IN_RECORD = 200
/** Signers see the beginning of a contract's name. */
const LONGEST_TITLE = 80

/** A text that its field, or the record, was too small for. */
interface LongText {
  field: ContractViewField
  text: string
}

const CODES_NOTE =
  'A code such as [U+1F600] stands for a letter or picture that could not be printed here. It is its number in Unicode.'

const STATES: Record<PdfEdition, string> = {
  final: 'Signed by all parties',
  partial: 'Not final: signatures are missing',
  superseded: 'Superseded: these signatures no longer count',
}

const PROOFS: Record<SigningRoad, string> = {
  link: 'Private link, and a code sent to',
  account: 'Signed in as',
  room: 'Only the name given in the live session:',
}

/** Draws a value into its field; false for a text that had to be cut. */
function drawValue(page: PDFPage, box: Box, value: ContractFieldValue, { faces, pictures }: Tools): boolean {
  if (typeof value === 'string') return drawText(page, box, faces.sans, value)
  if (typeof value === 'boolean') drawCheckbox(page, box, value)
  else if (value?.method === 'typed') {
    const face = faces[value.font].canWrite(value.text) ? faces[value.font] : faces.sans
    drawTypedMark(page, box, face, value.text, face === faces.script ? 0.8 : 0.55)
  } else if (value) {
    const picture = pictures.get(value.sha256)
    if (!picture) throw new Error('A drawn signature is missing.')
    drawSignature(page, box, picture)
  }
  return true
}

/** Fills one page. All of it is drawn as the page is seen: the matrix undoes its turn, crop and scale. */
function fillPage(
  page: PDFPage,
  index: number,
  { copy, edition, pages }: PdfOrder,
  tools: Tools,
): LongText[] {
  const seen = pages[index]
  if (!seen) throw new Error('The document has more pages than were measured.')
  const longTexts: LongText[] = []
  page.pushOperators(pushGraphicsState(), concatTransformationMatrix(...seen.toFile))
  for (const field of copy.fields.filter((one) => one.page === index)) {
    const values = copy.signatures.find(({ roleId }) => roleId === field.roleId)?.values ?? {}
    const value = Object.hasOwn(values, field.id) ? values[field.id] : null
    if (value === null || value === undefined) continue
    const box = {
      x: field.x * seen.width,
      y: (1 - field.y - field.height) * seen.height,
      width: field.width * seen.width,
      height: field.height * seen.height,
    }
    const isWhole = writeInField(page, box, (sheet) => drawValue(sheet, box, value, tools))
    if (value && field.type !== 'checkbox') drawFrame(page, box)
    if (typeof value === 'string' && (!isWhole || value.length > LONGEST_IN_RECORD))
      longTexts.push({ field, text: value })
  }
  const note = `${STATES[edition]} · Contract ${copy.id} · Revision ${copy.revision}`
  page.drawText(note, { x: 12, y: 8, size: 6.5, font: tools.faces.sans.font, color: MUTED })
  page.pushOperators(popGraphicsState())
  return longTexts
}

const inUtc = (time: string) => `${time.slice(0, 10)} ${time.slice(11, 19)} UTC`

const proofOf = ({ name, email }: Party, { road, accountEmail }: Signature) =>
  accountEmail ? `${PROOFS.account} ${accountEmail}` : `${PROOFS[road]} ${road === 'room' ? name : email}`

/** Without this, a Hebrew word before the text would turn the text's numbers around. */
const alone = (text: string) => `\u2066${text}\u2069`

/** The beginning of a long entry must not read as all of it. */
function excerptOf(entry: string): string {
  const words = entry.replace(/\s+/g, ' ')
  const begin = cutText(words, LONGEST_IN_RECORD)
  return begin === words ? words : `${begin}…`
}

/** Signers read the host's labels of these kinds of field only. */
const LABELLED = ['text', 'email', 'checkbox']

/**
 * What a party has written or ticked, in words. Others may have signed before, and on dark paper
 * the entry itself may be invisible.
 */
const entriesOf = ({ fields }: Copy, { values }: Signature) =>
  fields
    .filter(({ type }) => LABELLED.includes(type))
    .filter(({ id }) => Object.hasOwn(values, id) && values[id])
    .map(({ id, label, type, page }) => {
      const value = values[id]
      const written = typeof value === 'string' ? `: "${alone(excerptOf(value))}"` : ''
      return `${alone(label || type)} (page ${page + 1})${written}`
    })
    .join(', ')

/**
 * What a party was asked for and left empty. The host's labels were on the signing page, and are
 * nowhere else in this PDF.
 */
const emptyOf = ({ fields }: Copy, { roleId, values }: Signature) =>
  fields
    .filter(({ id, roleId: owner }) => owner === roleId && !(Object.hasOwn(values, id) && values[id]))
    .map(({ label, type, page }) => `${alone((LABELLED.includes(type) && label) || type)} (page ${page + 1})`)
    .join(', ')

function listSigners(record: Appendix, copy: Copy) {
  const { parties, signatures } = copy
  for (const party of parties) {
    const signature = signatures.find(({ roleId }) => roleId === party.roleId)
    // Named as on the signing page, which doesn't show the host's own name for the role.
    const role = getRoleKindLabel({ roleKind: party.kind })
    record.heading(`${alone(signature?.legalName ?? party.name)} (${role})`, 7)
    if (!signature) {
      record.facts([['Signed', 'No']])
      continue
    }
    // A dash would say that a signer who has only signed and dated the contract filled in nothing.
    const entries = entriesOf(copy, signature)
    record.facts([
      ['Signed', `${inUtc(signature.signedAt)}, in the time zone ${signature.timeZone}`],
      ['Email given', signature.signerEmail],
      ['Identified by', proofOf(party, signature)],
      ['Network address', signature.address],
      ...(entries ? [['Filled in', entries] as const] : []),
      ['Left empty', emptyOf(copy, signature) || '–'],
      ...(signature.unseen
        ? [['Not yet seen', `What was signed in that moment by ${signature.unseen.join(', ')}`] as const]
        : []),
    ])
  }
}

function addAppendices(
  document: PDFDocument,
  { copy, edition }: PdfOrder,
  faces: Faces,
  longTexts: LongText[],
) {
  const begin = (title: string) => new Appendix(document, faces, title, cutText(copy.title, LONGEST_TITLE))
  if (copy.amendments.trim()) begin('Amendments').paragraph(copy.amendments)
  if (longTexts.length > 0) {
    const entries = begin('Entries in full')
    for (const { field, text } of longTexts) {
      entries.heading(`${field.label || 'Field'} on page ${field.page + 1}`)
      entries.paragraph(text)
    }
  }
  const record = begin('Record of signing')
  record.facts([
    ['State', STATES[edition]],
    ['Contract', `${copy.id}, revision ${copy.revision}`],
    ['Sent', `${inUtc(copy.createdAt)} by ${copy.sender.name} (${copy.sender.email})`],
    ['Document SHA-256', copy.document.sha256],
    ['Framed on its pages', 'What the signers filled in'],
    ['Each signer agreed', writeAgreement(copy.settings.consentText ?? DEFAULT_CONSENT_TEXT)],
  ])
  listSigners(record, copy)
  if (Object.values(faces).some(({ hasWrittenCodes }) => hasWrittenCodes)) record.paragraph(CODES_NOTE)
}

/**
 * A signer's picture, written again. Other parts of their file, such as a note that cannot be
 * unpacked, could make it impossible to write the signed PDF.
 */
async function readPicture(path: string) {
  const picture = readPng(await readFile(path))
  drawWithPen(picture)
  return PNG.sync.write(picture, { colorType: 2 })
}

/** The very file that all signers were shown. */
async function readSource({ copy, sourcePath }: PdfOrder) {
  const bytes = await readFile(sourcePath)
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  if (sha256 !== copy.document.sha256) throw new Error('This is not the document that was signed.')
  return bytes
}

/**
 * Earlier versions have sent copies with the upload as it came, or less well prepared. One that would be refused today stays
 * as its signers have seen it: they are owed their contract.
 */
async function prepareEarlier(source: Uint8Array, pages: MeasuredPage[]) {
  try {
    const shown = await rewritePdf(source)
    if (shown.length <= CONTRACT_PDF_MAX_BYTES) return { shown, pages: await measurePdf(shown) }
  } catch (error) {
    if (!(error instanceof BadFile)) throw error
  }
  return { shown: source, pages }
}

/**
 * The contract with every value in its field, then its amendments and the record of who signed when. `BadFile` if its
 * document cannot be written on. Run it apart.
 */
export const writeSignedPdf = (order: PdfOrder): Promise<Uint8Array> => readingFile(() => write(order))

async function write(order: PdfOrder): Promise<Uint8Array> {
  const source = await readSource(order)
  const { shown, pages } = order.isPrepared
    ? { shown: source, pages: order.pages }
    : await prepareEarlier(source, order.pages)
  const document = await PDFDocument.load(shown, { updateMetadata: false })
  // With random names, a page can't predict what is added to it. It could otherwise show a
  // signature twice, or hidden words with it.
  document.context.addRandomSuffix = (name) => `${name}-${randomUUID()}`
  const others = await embedFontsFor(document, order.copy)
  const faces: Faces = {
    sans: await Typeface.embed(document, 'sans', others),
    bold: await Typeface.embed(document, 'bold', others),
    serif: await Typeface.embed(document, 'serif'),
    script: await Typeface.embed(document, 'script'),
  }
  const pictures = new Map<string, PDFImage>()
  for (const [sha256, path] of Object.entries(order.imagePaths))
    pictures.set(sha256, await document.embedPng(await readPicture(path)))
  const longTexts = document
    .getPages()
    .flatMap((page, index) => fillPage(page, index, { ...order, pages }, { faces, pictures }))
  addAppendices(document, order, faces, longTexts)
  document.setTitle(order.copy.title)
  return document.save({ updateFieldAppearances: false })
}
