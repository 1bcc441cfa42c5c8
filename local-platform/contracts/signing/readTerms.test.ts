/*
 * Checks on a running test platform that signers can rely on the terms they have read. The first
 * test draws the PDF before and after each signature and compares the pages, so that no entry can
 * hide earlier text. The others cover signers who act at the same time and characters that reverse
 * digits. All share one platform and its clients, but each sends a contract of its own.
 */
import { randomUUID } from 'node:crypto'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { ContractFieldValue, ContractViewField } from '@protocol/contracts/records'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { COPIES } from '../copies/copyRecord'
import { sampleSignValue } from '../samples/sampleContract'
import { connectTestClients, type TestClients } from '../testing/connectTestClients'
import { openTestLink, sendTestContract, type TestSigner } from '../testing/sendTestContract'

/**
 * The role ids in the order in which they sign. The host comes last and signs through the account,
 * not through a link.
 */
const PARTIES = ['client', 'partner', 'host']
/**
 * For the final PDF: asked for every 200 ms, for up to a minute.
 */
const PATIENT = { timeout: 60_000, interval: 200 }
// Each upload is drawn page by page, which takes a busy machine long.
vi.setConfig({ testTimeout: 300_000 })

let platform: TestPlatform
let host: TestClients

// Clients can only connect once the platform runs, so the order matters.
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await connectTestClients(platform)
})
afterAll(() => platform.stop())

/**
 * One drawn page. Its pixels are four bytes each, red, green, blue and cover, row by row from the
 * top.
 */
interface Page {
  width: number
  height: number
  pixels: Uint8ClampedArray
  words: string[]
}

/**
 * The part of the PDF reader's canvas factory that is needed here; the cast below gives it this
 * type.
 */
interface Canvases {
  create: (width: number, height: number) => { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D }
}

/** The contract's own pages as people see them, with each word and its place. */
async function readPages(pdf: Blob): Promise<Page[]> {
  const shown = await getDocument({ data: await pdf.arrayBuffer(), verbosity: 0 }).promise
  const read = async (number: number) => {
    const page = await shown.getPage(number)
    const viewport = page.getViewport({ scale: 1 })
    const { width, height } = viewport
    const { canvas, context } = (shown.canvasFactory as Canvases).create(width, height)
    // The pixels may only be read after drawing has ended, or the page would be partly blank.
    await page.render({ canvas, canvasContext: context, viewport }).promise
    const { items } = await page.getTextContent()
    return {
      width,
      height,
      pixels: context.getImageData(0, 0, width, height).data,
      words: items.flatMap((item) =>
        'str' in item ? `${item.str} at ${item.transform.slice(4).join()}` : [],
      ),
    }
  }
  // The test's fields lie on these three pages. PDF pages count from 1, but the fields' page
  // numbers from 0.
  const pages = [await read(1), await read(2), await read(3)]
  await shown.destroy()
  return pages
}

/** The platform's note at the foot says how far the signing has come. */
const NOTE_HEIGHT = 18
/**
 * The foot note changes with each signature, so its words are left out of the comparison.
 */
const isNote = (word: string) => word.includes('Revision 1')

/**
 * What a page shows less well than before: words that are gone, anything that has changed outside these fields, and
 * within them white where there was ink, or a ground on which black words can't be read.
 */
function findLosses(before: Page, after: Page, fields: readonly ContractViewField[]) {
  const { width, height } = before
  // Fields are given as fractions of the page, and pixels are counted, so both are scaled here.
  // Two pixels more on each side allow for soft edges.
  const isInside = (x: number, y: number) =>
    fields.some(
      (field) =>
        x >= field.x * width - 2 &&
        x <= (field.x + field.width) * width + 2 &&
        y >= field.y * height - 2 &&
        y <= (field.y + field.height) * height + 2,
    )
  // A word carries its place, so one that has moved counts as lost, too.
  const losses = {
    words: before.words.filter((word) => !isNote(word) && !after.words.includes(word)),
    pixels: 0,
  }
  // Leaves out the lowest 18 rows, where the note stands.
  for (let y = 0; y < height - NOTE_HEIGHT; y += 1)
    for (let x = 0; x < width; x += 1) {
      // Only the green byte of each pixel is compared. On a page 600 wide, the pixel at x 10, y 2
      // has it at (2 * 600 + 10) * 4 + 1 = 4841.
      const at = (y * width + x) * 4 + 1
      const [was = 0, is = 0] = [before.pixels[at], after.pixels[at]]
      // Inside a field a pixel may get darker but hardly lighter. White, 255, may fall to 82,
      // since 255 * 0.33 - 3 is 81.15, which leaves a ground on which black can be read. Black, 0,
      // may rise to 3 at most, so ink stays ink. Outside, a difference of 3 either way is allowed.
      const isKept = isInside(x, y) ? is <= was + 3 && is >= was * 0.33 - 3 : Math.abs(is - was) <= 3
      if (!isKept) losses.pixels += 1
    }
  return losses
}

/** Every party may write over the same terms, and over what the others have written there. */
const fieldsOver = (roleId: string): ContractViewField[] =>
  (['signature', 'initials', 'text', 'text', 'email', 'checkbox', 'date'] as const).map((type, index) => ({
    id: `${roleId}:${index}`,
    type,
    roleId,
    required: false,
    page: index % 3,
    x: 0.1,
    y: 0.08 + 0.1 * Math.floor(index / 3),
    width: index === 3 ? 0.004 : 0.5,
    height: index === 3 ? 0.002 : 0.08,
  }))

/**
 * Fills the whole picture with one colour, the worst case for anything that lies below it.
 */
function pictureOf(...color: [red: number, green: number, blue: number, cover: number]) {
  const picture = new PNG({ width: 640, height: 240 })
  for (let at = 0; at < picture.data.length; at += 4) picture.data.set(color, at)
  // A picture without a stroke would be refused.
  const [red] = color
  // These 400 bytes are the first 100 pixels of the top row. They get the opposite shade: white on
  // a black picture, black on a white one.
  for (let at = 0; at < 400; at += 4) picture.data.set([255 - red, 255 - red, 255 - red, 255], at)
  return new Blob([new Uint8Array(PNG.sync.write(picture))], { type: 'image/png' })
}

/**
 * Solid blocks would cover the field like a black bar.
 */
const BLOCKS = '█'.repeat(200)
/**
 * One letter with 120 combining marks, 121 characters in all, which pile up beyond the height of
 * its line.
 */
const STACKED = `Z${'\u0336\u0489\u0300'.repeat(40)}`

it('shows everything that earlier signers have read, whatever the next ones enter, upload and try again', async () => {
  const { recipient, manager, sender } = host
  const { copyId, signers } = await sendTestContract(sender, {
    roles: [
      { name: 'Client', kind: 'signer' },
      { name: 'Partner', kind: 'signer' },
      { name: 'Host', kind: 'host' },
    ],
  })
  // Seven fields for each of three parties, 21 in all. Those of different parties lie exactly on
  // top of each other.
  const fields = PARTIES.flatMap(fieldsOver)
  // Written straight into the record, in place of the fields with which the contract was sent.
  platform.records.of(COPIES).update(copyId, { fields })
  // Only signers with a link are in here. When sign finds no entry for a role, it takes the host's
  // way.
  const links = new Map<string, { signer: TestSigner; link: Awaited<ReturnType<typeof openTestLink>> }>()
  for (const signer of signers)
    links.set(signer.roleId, { signer, link: await openTestLink(platform.origin, signer) })

  async function sign(roleId: string, picture: Blob, text: string) {
    const own = links.get(roleId)
    const upload = { requestKey: randomUUID(), blob: picture }
    // Has to come before the command, which is accepted only for a picture that this signer has
    // uploaded.
    const mark = own
      ? await recipient.uploadSignatureImage(copyId, { ...own.link, ...upload })
      : await manager.uploadHostSignatureImage(copyId, 1, upload)
    // In the order of the types in fieldsOver, since the index becomes part of the field's id. The
    // seventh, the date, is left out, because the platform fills it in and refuses a sent one. The
    // long text goes up to the limit of 4000: 200 blocks repeated 20 times.
    const entries: ContractFieldValue[] = [
      { method: 'drawn', ...mark } as ContractFieldValue,
      { method: 'typed', font: 'script', text: text.slice(0, 200) },
      text.repeat(20).slice(0, 4000),
      text,
      `${'w'.repeat(200)}@example.com`,
      true,
    ]
    // The sample gives the signer's details; its values are replaced by the entries above.
    const value = {
      ...sampleSignValue([], roleId, 'Ann', 'ann@example.com'),
      values: Object.fromEntries(entries.map((entry, index) => [`${roleId}:${index}`, entry])),
    }
    const command = { requestKey: randomUUID(), revision: 1, value } as never as {
      requestKey: string
      revision: 1
      value: typeof value
    }
    return own
      ? recipient.submitCommand(copyId, { type: 'sign', ...command } as never, own.link)
      : manager.signHostCopy(copyId, command as never)
  }

  // The state before anybody has signed, against which the first signature is compared.
  let read = await readPages(await manager.downloadPartialCopyPdf(copyId, 1))
  // One pair for each party, by position: an opaque black picture, an opaque white one that could
  // wipe out words, and a white one that is almost clear, with text in other scripts.
  const entries = [
    [pictureOf(0, 0, 0, 255), BLOCKS],
    [pictureOf(255, 255, 255, 255), STACKED],
    [pictureOf(255, 255, 255, 1), 'أنا أدفع ١٠ 李雷 ﷽'],
  ] as const
  for (const [index, roleId] of PARTIES.entries()) {
    const [picture, text] = entries[index]!
    await sign(roleId, picture, text)
    // A second try uploads its picture again and is then refused. The pages are read after that,
    // so a trace of it would show.
    await expect(sign(roleId, picture, 'Once more')).rejects.toMatchObject({ code: 'already_signed' })
    const isLast = index === PARTIES.length - 1
    // The last signature completes the copy, but its PDF is made afterwards, so the test waits
    // until it is ready.
    if (isLast)
      await vi.waitUntil(() => platform.records.of(COPIES).get(copyId)?.artifact.status === 'ready', PATIENT)
    const pdf = isLast
      ? await manager.downloadFinalCopyPdf(copyId)
      : await manager.downloadPartialCopyPdf(copyId, 1)
    const now = await readPages(pdf)
    for (const [number, page] of now.entries()) {
      // Only the fields of the party who has just signed may have changed; those of the others
      // count as outside unless they overlap.
      const own = fields.filter((field) => field.roleId === roleId && field.page === number)
      // Role and page are part of both objects, so a failure names where it happened.
      expect({ roleId, number, ...findLosses(read[number]!, page, own) }).toEqual({
        roleId,
        number,
        words: [],
        pixels: 0,
      })
    }
    // The next signer is compared with what this one has left, so earlier signatures are protected
    // like the terms.
    read = now
  }
})

it('asks signers to read again what somebody else has written while they were signing', async () => {
  const { recipient, sender } = host
  const { copyId, template, signers } = await sendTestContract(sender, {
    roles: [
      { name: 'Client', kind: 'signer' },
      { name: 'Partner', kind: 'signer' },
    ],
  })
  // The default only satisfies the type, since two signers were asked for.
  const [client, partner = client] = signers
  const [linkOfClient, linkOfPartner] = [
    await openTestLink(platform.origin, client),
    await openTestLink(platform.origin, partner),
  ]
  // readSignatures says how many signatures the signer had seen on the page. The further values
  // overwrite those of the sample.
  const commandOf = (roleId: string, readSignatures: number, more = {}) => {
    const value = sampleSignValue(template.fields, roleId, 'Ann', 'ann@example.com')
    Object.assign(value.values, more)
    return { type: 'sign', requestKey: randomUUID(), revision: 1, value, readSignatures } as const
  }
  // Free text can change what the contract says, so the next signer has to have seen it.
  const entry = { 'client:text': 'The fee is 10,000.' }
  await recipient.submitCommand(copyId, commandOf('client', 0, entry), linkOfClient)
  // The partner claims to have seen none while one is there, and is refused. The same signer then
  // sends 1 and completes the contract.
  await expect(recipient.submitCommand(copyId, commandOf('partner', 0), linkOfPartner)).rejects.toMatchObject(
    { code: 'revision_changed' },
  )
  expect(await recipient.submitCommand(copyId, commandOf('partner', 1), linkOfPartner)).toMatchObject({
    status: 'completed',
  })
})

it('notes whose signature somebody had not seen yet, because it can contain words, too', async () => {
  const { copyId, template, signers } = await sendTestContract(host.sender, {
    roles: [
      { name: 'Client', kind: 'signer' },
      { name: 'Partner', kind: 'signer' },
    ],
  })
  for (const signer of signers) {
    const link = await openTestLink(platform.origin, signer)
    const value = sampleSignValue(template.fields, signer.roleId, signer.name, signer.email)
    // Both say that they have seen no signature. For the first that is true, and the second is
    // still accepted, because the first has entered only the sample's values.
    const command = { type: 'sign', requestKey: randomUUID(), revision: 1, value, readSignatures: 0 } as const
    await host.recipient.submitCommand(copyId, command, link)
  }
  const { signatures } = platform.records.of(COPIES).need(copyId)
  // The first signer missed nothing, so nothing is noted. The second one's signature names the
  // first.
  expect(signatures.map(({ unseen }) => unseen)).toEqual([undefined, [signers[0].name]])
})

it('drops characters that reverse a number, on the page and in the signed PDF', async () => {
  const { recipient, manager, sender } = host
  const { copyId, template, signers } = await sendTestContract(sender)
  // U+202E makes the characters after it run from right to left until U+202C ends it, so a stored
  // 51 would be read as 15.
  const turned = (number: string) => `Share: \u202E${number}\u202C %`
  // Reads the record anew on each call, so the later checks see the later state.
  const stored = () => platform.records.of(COPIES).need(copyId)
  const value = sampleSignValue(template.fields, 'client', 'Ann', 'ann@example.com')
  Object.assign(value.values, { 'client:text': turned('51') })
  const command = { type: 'sign', requestKey: randomUUID(), revision: 1, value } as const
  await recipient.submitCommand(copyId, command, await openTestLink(platform.origin, signers[0]))
  expect(stored().signatures[0]?.values['client:text']).toBe('Share: 51 %')
  // The host's amendments reach the contract by another way than a signer's values, so they are
  // checked as well.
  await manager.amendHostCopy(copyId, 1, turned('91'), [], { idempotencyKey: randomUUID() })
  expect(stored().amendments).toBe('Share: 91 %')
})
