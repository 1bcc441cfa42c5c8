/*
 * Adds a signature page for each signer to the end of a PDF, and returns the new file with the
 * sizes of those pages and the fields to fill in. One set of fonts serves all pages. Each blank is
 * drawn and turned into a field from the same numbers, so the two stay aligned.
 */
import { readFile } from 'node:fs/promises'
import type { ContractWireField } from '@protocol/contracts/records'
import { ADDED_PAGE, Appendix, HAIRLINE, MARGIN, MUTED } from './Appendix'
import type { MeasuredPage } from './measurePdf'
import { PDFDocument } from './pdfLib'
import { embedFontsFor, Typeface } from './Typeface'

const LINE_Y = 380
const FIELD_HEIGHT = 54
/**
 * The date ends at 56 + 340 + 160 = 556, exactly the right margin of a page 612 wide.
 */
const BLANKS = [
  { type: 'signature', label: 'Signature', x: MARGIN, width: 300 },
  { type: 'date', label: 'Date', x: MARGIN + 340, width: 160 },
] as const

/** The document with a page for each signer whom the template has no role for, and the fields on those pages. Run it apart. */
export async function addSignaturePages(
  sourcePath: string,
  title: string,
  signers: readonly { roleId: string; name: string }[],
): Promise<{ bytes: Uint8Array; pages: MeasuredPage[]; fields: ContractWireField[] }> {
  const document = await PDFDocument.load(await readFile(sourcePath), { updateMetadata: false })
  const others = await embedFontsFor(document, { title, signers })
  const faces = {
    sans: await Typeface.embed(document, 'sans', others),
    bold: await Typeface.embed(document, 'bold', others),
  }
  const fields = signers.flatMap(({ roleId, name }) => {
    const sheet = new Appendix(document, faces, 'Signature page', title)
    sheet.heading(name)
    sheet.paragraph('I sign the document on the pages before this one.')
    return BLANKS.map(({ type, label, x, width }): ContractWireField => {
      sheet.page.drawLine({
        start: { x, y: LINE_Y },
        end: { x: x + width, y: LINE_Y },
        color: HAIRLINE,
        thickness: 1,
      })
      sheet.page.drawText(label, { x, y: LINE_Y - 14, size: 9, font: faces.sans.font, color: MUTED })
      // Drawing measures points from the bottom, a field fractions from the top: its upper edge is
      // 1 - 434 / 792, about 0.452, and its lower edge, about 0.520, lies on the line. The page
      // index counts from 0 and is right only while this signer's page is the last.
      return {
        id: `${type}:${roleId}`,
        type,
        label,
        roleId,
        required: true,
        page: document.getPageCount() - 1,
        x: x / ADDED_PAGE.width,
        y: 1 - (LINE_Y + FIELD_HEIGHT) / ADDED_PAGE.height,
        width: width / ADDED_PAGE.width,
        height: FIELD_HEIGHT / ADDED_PAGE.height,
      }
    })
  })
  // The matrix changes nothing, because Appendix gives its pages no turn and a crop that starts at
  // 0, 0.
  const pages = signers.map((): MeasuredPage => ({ ...ADDED_PAGE, toFile: [1, 0, 0, 1, 0, 0] }))
  return { bytes: await document.save({ updateFieldAppearances: false }), pages, fields }
}
