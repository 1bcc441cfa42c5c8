import type {
  ContractFieldType,
  ContractRoleKind,
  ContractSignValue,
  ContractTemplate,
  ContractWireField,
} from '@protocol/contracts/records'
import { CONTRACT_ROLE_COLORS } from '@/contracts/core/document/contractDraft'
import type { MeasuredPage } from '../pdf/measurePdf'
import {
  concatTransformationMatrix,
  degrees,
  PDFDocument,
  type PDFPage,
  rgb,
  StandardFonts,
} from '../pdf/pdfLib'

/** A role of a sample; its id is its name in lower case, and its fields are "<id>:<type>". */
export interface SampleRole {
  name: string
  kind: ContractRoleKind
  memberUserId?: string
}

/** What a sample is about: its name, which stands above it, its terms and what they cost. */
export interface SamplePaper {
  name: string
  terms: string
  fees: string
}

interface Sheet extends MeasuredPage {
  heading: string
  wording: string
  media: [width: number, height: number]
  prepare?: (page: PDFPage) => void
}

const SERVICES: SamplePaper = {
  name: 'Services agreement',
  terms:
    'The provider produces and hosts the live sessions that the client books, and delivers a recording of each within two ' +
    'working days. The client pays the fees of the schedule within thirty days of each invoice. Either party may end this ' +
    'agreement with thirty days of written notice. What one party learns of the other in the course of the work stays confidential.',
  fees:
    'A live session of up to sixty minutes: 480. Each further half hour: 190. Preparation, a rehearsal and the recording are ' +
    'included. Materials that are sent to the guests: 24 for each of them. A session that the client cancels less than three ' +
    'days before its start is charged by half. All amounts are net of taxes.',
}

const CLOSING =
  'By signing, each party confirms that it has read this agreement with its schedule of fees, and that whoever signs may do so ' +
  'in its name. The agreement holds from the day of the last signature.'

const LETTER: Sheet = {
  heading: 'Terms',
  wording: SERVICES.terms,
  width: 612,
  height: 792,
  media: [612, 792],
  toFile: [1, 0, 0, 1, 0, 0],
}

/** A letter page, one that is turned, and a smaller one that is cropped: what scanners and exports really make. */
const sheetsOf = ({ name, terms, fees }: SamplePaper): Sheet[] => [
  { ...LETTER, heading: name, wording: terms },
  {
    heading: 'Schedule of fees',
    wording: fees,
    width: 792,
    height: 612,
    media: [612, 792],
    toFile: [0, 1, -1, 0, 612, 0],
    prepare: (page) => page.setRotation(degrees(90)),
  },
  {
    heading: 'Signatures',
    wording: CLOSING,
    width: 540,
    height: 760,
    media: [595, 842],
    toFile: [1, 0, 0, 1, 30, 50],
    prepare: (page) => page.setCropBox(30, 50, 540, 760),
  },
]

const idOf = ({ name }: SampleRole) => name.toLowerCase().replaceAll(' ', '-')

type Place = [page: number, x: number, y: number, width: number, height: number]

function fieldsOf(roles: readonly SampleRole[]): ContractWireField[] {
  const firstSigner = roles.find(({ kind }) => kind === 'signer')
  const pitch = Math.min(0.12, 0.66 / roles.length)
  return roles.flatMap((role, row) => {
    const roleId = idOf(role)
    const field = (type: ContractFieldType, label: string, required: boolean, place: Place) => {
      const [page, x, y, width, height] = place
      return { id: `${roleId}:${type}`, type, roleId, required, label, page, x, y, width, height }
    }
    const top = 0.3 + row * pitch
    const own = [
      field('signature', `Signature of the ${role.name}`, true, [2, 0.1, top, 0.45, pitch * 0.6]),
      field('date', 'Date', true, [2, 0.62, top, 0.28, pitch * 0.6]),
    ]
    if (role !== firstSigner) return own
    return [
      field('text', 'Company', false, [0, 0.1, 0.32, 0.4, 0.045]),
      field('email', 'Email for invoices', false, [0, 0.55, 0.32, 0.35, 0.045]),
      field('checkbox', 'Send me the recordings', false, [0, 0.1, 0.42, 24 / 612, 24 / 792]),
      field('initials', 'Initials', true, [1, 0.72, 0.78, 0.18, 0.08]),
      ...own,
    ]
  })
}

async function drawPdf(sheets: readonly Sheet[], fields: readonly ContractWireField[]) {
  const document = await PDFDocument.create({ updateMetadata: false })
  const font = await document.embedFont(StandardFonts.Helvetica)
  const gray = rgb(0.55, 0.58, 0.63)
  for (const [index, sheet] of sheets.entries()) {
    const { heading, wording, width, height, media, toFile, prepare } = sheet
    const page = document.addPage(media)
    prepare?.(page)
    page.pushOperators(concatTransformationMatrix(...toFile))
    page.drawText(heading, { x: width * 0.1, y: height - 80, size: 22, font })
    page.drawText(wording, {
      x: width * 0.1,
      y: height - 112,
      size: 10,
      lineHeight: 15,
      maxWidth: width * 0.8,
      font,
    })
    for (const field of fields.filter((one) => one.page === index)) {
      const corner = { x: field.x * width, y: (1 - field.y - field.height) * height }
      page.drawRectangle({
        ...corner,
        width: field.width * width,
        height: field.height * height,
        borderColor: gray,
        borderWidth: 0.4,
      })
      page.drawText(field.label ?? '', { x: corner.x, y: corner.y - 10, size: 7.5, font, color: gray })
    }
  }
  return document.save()
}

/**
 * A real PDF with a printed box for each field, and the template that goes with it, less its folder and upload. Every
 * role signs and dates; the first signer also has initials and one optional field of each other type.
 */
export async function makeSampleContract(roles: readonly SampleRole[], pageCount = 0, paper = SERVICES) {
  const usual = sheetsOf(paper)
  const sheets = Array.from(
    { length: Math.max(pageCount, usual.length) },
    (_, index) => usual[index] ?? LETTER,
  )
  const fields = fieldsOf(roles)
  const template: Omit<ContractTemplate, 'folderId' | 'document'> = {
    name: paper.name,
    isTemplate: true,
    expiresAt: null,
    recipients: roles.map((role, index) => {
      const roleId = idOf(role)
      return {
        ...role,
        roleId,
        identityKey: `role:${roleId}`,
        email: '',
        color: CONTRACT_ROLE_COLORS[index] ?? '',
      }
    }),
    fields,
    fieldMetadata: {},
    settings: { sequential: false, allowProposals: true, signatureMethod: 'either', displaySize: 'modal' },
  }
  const pages = sheets.map(({ width, height, toFile }): MeasuredPage => ({ width, height, toFile }))
  return { pdf: await drawPdf(sheets, fields), pages, template }
}

/** What a signer fills in at the least: a typed mark in each of the role's signature and initials fields. */
export function sampleSignValue(
  fields: readonly ContractWireField[],
  roleId: string,
  name: string,
  email: string,
): ContractSignValue {
  const marks = fields.filter(
    (field) => field.roleId === roleId && ['signature', 'initials'].includes(field.type),
  )
  const initials = name.replace(/(\S)\S*\s*/gu, '$1')
  const values = marks.map(
    ({ id, type }) =>
      [id, { method: 'typed', font: 'script', text: type === 'initials' ? initials : name }] as const,
  )
  return {
    legalName: name,
    signerEmail: email,
    timeZone: 'Europe/Lisbon',
    consent: true,
    values: Object.fromEntries(values),
  }
}
