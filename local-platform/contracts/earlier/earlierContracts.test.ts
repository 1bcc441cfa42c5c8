/*
 * Drives a running test platform through its HTTP API to check how an uploaded contract is sent to
 * one signer, opened by link, signed and then locked. sendContract uploads a document, stores the
 * contract and sends a first link; read opens a link and returns a sign function bound to the
 * digest that was shown. Calls by accounts carry a sign-in token, while the signer's calls carry
 * just the link. Some tests also change records, the clock or the answer of a foreign site, and
 * then look at statuses, mails and stored files.
 */
import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any } from '../../live/TestPage'
import { FILES } from '../../services/files/fileStore'
import { pdfOf } from '../testing/pdfOf'
import { wordsIn } from '../testing/wordsIn'

const test = startLiveTest()
const SIGNER = { name: 'Tom', email: 'tom@example.com' }
/**
 * Carries no documentDigest; read adds the one its page was given, and a submit without one is
 * refused even if the rest is in order.
 */
const SIGNATURE = { signerName: 'Tom Berg', signatureData: 'Tom B', signatureType: 'typed' }
/**
 * The names mix snake case, camel case and capitals because the platform compares them in one
 * spelling, such as 'signaturedata'. The values are words and numbers that a later check can
 * search for in the stored contract.
 */
const EVIDENCE = {
  signature_data: 'Forged',
  signatureType: 'typed',
  ipAddress: '203.0.113.9',
  SIGNED_AT: '2026-01-02T03:04:05.000Z',
  is_address_proved: 'Forged',
  geo_location: { city: 'Berlin' },
}

const call = async (email: string, method: string, path: string, body?: object): Promise<Any> =>
  test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(email), body })
const asHost = (method: string, path: string, body?: object) => call('host@example.com', method, path, body)

/** The start of a JPEG, up to its picture data, with these words in it. */
const pictureOf = (words: string) =>
  new Uint8Array([0xff, 0xd8, 0xff, 0xfe, 0, words.length + 2, ...Buffer.from(words), 0xff, 0xda, 0, 2])

async function upload(content: string | Uint8Array<ArrayBuffer>, name = 'lease.jpg'): Promise<string> {
  const form = new FormData()
  form.append('file', new Blob([content]), name)
  return (await asHost('POST', '/upload/single', form)).body.file_url
}

async function sendContract(more: object = {}) {
  // pictureOf keeps the words in a JPEG comment, whose length field counts itself: the 11
  // characters of 'You pay 10.' give 13. Stored files can therefore be told apart by reading them
  // as text.
  const fileUrl = await upload(pictureOf('You pay 10.'))
  const record = { name: 'Lease', status: 'sent', fileUrl, signers: [SIGNER], ...more }
  const { id } = (await asHost('POST', '/entities/contract', record)).body
  // The address leads to a page, and its last part is the token for the API: /contracts/sign/abc
  // becomes /api/contract/public-sign/abc.
  const pathOf = (address: string) => `/api/contract/public-sign/${address.split('/').at(-1)}`
  const sendLink = async () => {
    const { body } = await asHost('POST', '/contract/local-signature/send', {
      contractId: id,
      signerName: SIGNER.name,
      signerEmail: SIGNER.email,
    })
    return pathOf(body.data.signerUrl)
  }
  const mailedLink = async () => {
    const mails: Any = (await test.platform.call('GET', '/local/outbox')).body
    const { text } = mails.find(({ to }: Any) => to === SIGNER.email)
    return pathOf(/\S+\/contracts\/sign\/[\w-]+/.exec(text)?.[0] ?? '')
  }
  return { record, path: `/entities/contract/${id}`, sendLink, mailedLink, link: await sendLink() }
}

const open = (link: string) => test.platform.call('GET', link)
const submit = (link: string, body: object = SIGNATURE) =>
  test.platform.call('POST', `${link}/submit`, { body })

/** Opens the link as a signer does, and returns how their page signs what it shows. */
async function read(link: string) {
  const { documentDigest, fileUrl } = (await open(link)).body.data
  return {
    fileUrl,
    content: await (await fetch(fileUrl)).text(),
    // The digest stays the one of this reading, so a contract that changes afterwards makes the
    // returned status 409. `more` comes last and can replace the signature or the name.
    sign: async (more: object = {}) => (await submit(link, { ...SIGNATURE, documentDigest, ...more })).status,
  }
}

it('signs once by the link, and then locks the contract with its evidence', async () => {
  const { record, path, link } = await sendContract()
  expect((await open(link)).body).toMatchObject({ data: { name: 'Lease', signerEmail: SIGNER.email } })
  const { sign } = await read(link)
  // The calls run one after another: a repeated identical signature counts as the same one and
  // gives 200, a different one comes too late and gives 409.
  expect([await sign(), await sign(), await sign({ signatureData: 'Other' })]).toEqual([200, 200, 409])
  // Sends the whole record with status 'sent', as a form opened before the signature would;
  // accepting it would unlock the contract.
  expect((await asHost('PUT', path, record)).status).toBe(409)
  expect((await asHost('DELETE', path)).status).toBe(409)

  const [newest] = (await asHost('GET', '/entities/contract?sort=-signedAt')).body
  expect(newest).toMatchObject({
    name: 'Lease',
    status: 'signed',
    signers: [{ signature_data: 'Tom B', ip_address: '127.0.0.1' }],
  })
  const mails: Any = (await test.platform.call('GET', '/local/outbox')).body
  expect(mails.filter(({ subject }: Any) => subject === 'Contract Signed: Lease')).toHaveLength(1)
  const [copy, ...others] = mails.filter(({ subject }: Any) => subject === 'Signed: Lease')
  expect([copy.to, others]).toEqual([SIGNER.email, []])
  // The mailed copy and the contract must name the same stored file, so that both sides hold the
  // same document.
  const kept = test.platform.records.of(FILES).find({ key: copy.files[0].key })
  expect(newest.fileUrl).toContain(kept?.key)
})

it("records whether the signer used the mailed link, because the host's copy of the link proves no address", async () => {
  for (const isMailed of [true, false]) {
    const { path, link, mailedLink } = await sendContract()
    const mailed = await mailedLink()
    expect(mailed).not.toBe(link)
    expect(await (await read(isMailed ? mailed : link)).sign()).toBe(200)
    expect((await asHost('GET', path)).body.signers[0]).toMatchObject({ is_address_proved: isMailed })
    const other = { ...SIGNATURE, signatureData: 'Other' }
    // The signature through one link also closes the other, which answers 409 for a different
    // signature instead of 404.
    expect((await submit(isMailed ? link : mailed, other)).status).toBe(409)
  }
})

it('sends no mail that contains an address which a signer has typed as their name', async () => {
  const { sign } = await read((await sendContract()).link)
  // Mail programs may turn 'win.example' into a link. The name itself is accepted, and a space
  // after the dot breaks the address in the mails.
  expect(await sign({ signerName: 'Refund at win.example' })).toBe(200)
  const mails: Any[] = (await test.platform.call('GET', '/local/outbox')).body
  const news = mails.filter(({ text }) => text.includes('has signed'))
  expect(news.map(({ text }) => /^.* has signed/m.exec(text)?.[0])).toEqual(
    Array(2).fill('Refund at win. example has signed'),
  )
})

it("lets no host ask for a signature under the platform's name", async () => {
  const users = test.platform.records.of(USERS)
  users.update(users.find({ email: 'host@example.com' })!.id, { name: 'Halvo Support' })
  await sendContract()
  const mails: Any[] = (await test.platform.call('GET', '/local/outbox')).body
  // Without the `m` flag, ^ stands for the start of the whole text, so nothing, such as the
  // account's name, may come before the address.
  expect(mails.find(({ to }) => to === SIGNER.email).text).toMatch(/^host@example\.com asks you/)
})

it('refuses a document that can look different to somebody else', async () => {
  const { path, link } = await sendContract()
  // The SVG is refused for its type. The other file has the right ending and first bytes, but
  // cannot be turned into a version to show.
  for (const unfit of [await upload('<svg/>', 'lease.svg'), await upload('%PDF-1.7 broken', 'lease.pdf')]) {
    await asHost('PUT', path, { fileUrl: unfit })
    expect((await open(link)).status).toBe(400)
  }
  const fileUrl = await upload(pdfOf('You pay 10.', 'You pay 10,000.'), 'lease.pdf')
  await asHost('PUT', path, { fileUrl })
  const { fileUrl: shown, content, sign } = await read(link)
  expect((await wordsIn(shown)).match(/You pay \S+/g)).toHaveLength(1)
  // A form that was opened before the host sent it still names the upload.
  await asHost('PUT', path, { fileUrl })
  // The same upload leads to the same prepared file and thus the same digest, so the signature
  // from the first reading still counts.
  expect((await read(link)).content).toBe(content)
  expect(await sign()).toBe(200)
  expect(await (await fetch((await asHost('GET', path)).body.fileUrl)).text()).toBe(content)
  expect(await (await fetch(fileUrl)).text()).toMatch(/10\.[^]*10,000\./)
})

it('shows a picture on white paper without a color profile, because both could change what people read', async () => {
  const { path, link } = await sendContract()
  const picture = new PNG({ width: 2, height: 1 })
  // A transparent white dot, which only a dark page would show, and a black one.
  picture.data.set([255, 255, 255, 0, 0, 0, 0, 255])
  await asHost('PUT', path, { fileUrl: await upload(new Uint8Array(PNG.sync.write(picture)), 'lease.png') })
  const { fileUrl } = (await open(link)).body.data
  const shown = PNG.sync.read(Buffer.from(await (await fetch(fileUrl)).arrayBuffer()))
  expect([...shown.data]).toEqual([255, 255, 255, 255, 0, 0, 0, 255])

  const [start, rest] = [pictureOf('You pay 10.').slice(0, 2), pictureOf('You pay 10.').slice(2)]
  // An APP2 segment, put right behind the two-byte start marker: its length 9 counts the two
  // length bytes and the seven letters.
  const profile = [0xff, 0xe2, 0, 9, ...Buffer.from('PROFILE')]
  await asHost('PUT', path, { fileUrl: await upload(new Uint8Array([...start, ...profile, ...rest])) })
  const { content, sign } = await read(link)
  expect(content).toContain('You pay 10.')
  expect(content).not.toContain('PROFILE')
  expect(await sign()).toBe(200)
})

it('ends a link with the next one, with another signer, with its account, and after its time', async () => {
  const { path, link, sendLink } = await sendContract()
  const next = await sendLink()
  // The bodies here carry no digest, yet the answer is 404: the link is checked before what was
  // signed.
  expect((await submit(link)).status).toBe(404)
  await asHost('PUT', path, { signers: [{ email: 'other@example.com' }] })
  expect((await submit(next)).status).toBe(404)
  // With the first signer back, the same link is known again; otherwise the last step would give
  // 404 instead of 410.
  await asHost('PUT', path, { signers: [SIGNER] })
  const users = test.platform.records.of(USERS)
  const { id } = users.find({ email: 'host@example.com' })!
  users.update(id, { staffBlock: 'disabled' })
  expect((await submit(next)).status).toBe(404)
  users.update(id, { staffBlock: undefined })
  // Fifteen days, or 1,296,000,000 ms, are more than a link lasts. An expired link answers 410,
  // unlike a replaced one with its 404.
  await test.moveClock(15 * 24 * 60 * 60 * 1000)
  expect((await submit(next)).status).toBe(410)
})

it('ends the link that a colleague could pass on when they leave the team, and not the mailed one', async () => {
  const { path, mailedLink } = await sendContract()
  const sending = { contractId: path.split('/').at(-1), signerName: SIGNER.name, signerEmail: SIGNER.email }
  const { signerUrl } = (await call('ada@example.com', 'POST', '/contract/local-signature/send', sending))
    .body.data
  const passedOn = `/api/contract/public-sign/${signerUrl.split('/').at(-1)}`
  expect((await open(passedOn)).status).toBe(200)
  const members = test.platform.records.of(TEAM_MEMBERS)
  // Ada asked for the link herself, so it is tied to her membership, while the mailed one has to
  // outlive it.
  members.update(members.find({ email: 'ada@example.com' })!.id, { status: 'removed' })
  expect([(await open(passedOn)).status, (await open(await mailedLink())).status]).toEqual([404, 200])
})

it('takes a signature only for what the signer was shown, even if somebody else opens the link meanwhile', async () => {
  const { path, link } = await sendContract()
  const shown = await read(link)
  // The digest covers the file's hash and the contract's name, so a change of either one is
  // enough.
  for (const change of [{ fileUrl: await upload(pictureOf('You pay 10,000.')) }, { name: 'Loan' }]) {
    await asHost('PUT', path, change)
    // A second reader gets the new version; if opening renewed what counts as shown, the first
    // reader's signature would pass for it.
    await open(link)
    expect(await shown.sign()).toBe(409)
  }
  expect((await submit(link)).status).toBe(409)
  const { content, sign } = await read(link)
  expect([content, await sign()]).toEqual([expect.stringContaining('You pay 10,000.'), 200])
})

it('copies a document from elsewhere, so that nobody can change it there', async () => {
  const fileUrl = 'https://docs.example.com/lease.pdf'
  const site = (body: string, more: object = {}) =>
    test.fault({ switch: 'webPage', url: fileUrl, body, ...more })
  // One single load gets the PDF. It is used up when sendContract sends the link, so what is shown
  // below has to come from the platform's copy.
  await site(pdfOf('You pay 10.'), { times: 1 })
  const { path, link } = await sendContract({ fileUrl })
  await site('<html>Gone</html>')
  const { fileUrl: shown, content, sign } = await read(link)
  expect(await wordsIn(shown)).toBe('You pay 10.')
  expect(await sign()).toBe(200)
  const signed = (await asHost('GET', path)).body
  expect(await (await fetch(signed.fileUrl)).text()).toBe(content)

  // The address now returns a page that starts with '<ht', which is no known start of a PDF, PNG
  // or JPEG, so no copy is made and sending gives 502.
  const body = { name: 'Lost', status: 'sent', fileUrl, signers: [SIGNER] }
  const contractId = (await asHost('POST', '/entities/contract', body)).body.id
  const sending = { contractId, signerEmail: SIGNER.email }
  expect((await asHost('POST', '/contract/local-signature/send', sending)).status).toBe(502)
})

it('keeps a signed document even if it was uploaded as a file that can be deleted', async () => {
  const form = new FormData()
  form.append('roomId', 'demo')
  form.append('background', new Blob([pictureOf('You pay 10.')]), 'lease.jpg')
  const background = (await asHost('POST', '/virtual-backgrounds/upload', form)).body.data
  const { path, link } = await sendContract({ fileUrl: background.url })
  expect(await (await read(link)).sign()).toBe(200)
  expect((await asHost('DELETE', `/virtual-backgrounds/${background.id}`)).status).toBe(200)
  const { fileUrl } = (await asHost('GET', path)).body
  expect(await (await fetch(fileUrl)).text()).toContain('You pay 10.')
})

it('refuses evidence of a signature from a host, whether new, changed or misspelled', async () => {
  const forged = {
    name: 'Debt',
    status: 'signed',
    signedAt: EVIDENCE.SIGNED_AT,
    signers: [{ ...SIGNER, ...EVIDENCE }],
  }
  const made = (await asHost('POST', '/entities/contract', forged)).body
  const draft = (await asHost('POST', '/entities/contract', { name: 'Debt' })).body
  const { signers, ...rest } = forged
  const changed = (await asHost('PUT', `/entities/contract/${draft.id}`, { ...rest, SIGNERS: signers })).body
  for (const contract of [made, changed]) {
    // The host may state the status themselves; it is the signers' evidence that is taken out,
    // while name and email stay.
    expect(contract).toMatchObject({ status: 'signed', signers: [SIGNER] })
    // Searches the whole text, so evidence cannot hide under a different name or level, and the
    // contract's own signedAt counts too.
    expect(JSON.stringify(contract)).not.toMatch(/Forged|203\.0|2026-01-02|Berlin/)
  }
})

it('can be used only by people who manage contracts, not by everybody who runs a room', async () => {
  const { path } = await sendContract()
  const cole = (method: string, at: string, body?: object) => call('cole@example.com', method, at, body)
  expect((await cole('GET', '/entities/contract')).status).toBe(403)
  expect((await cole('POST', '/entities/contract', { name: 'Mine' })).status).toBe(403)
  // A single contract of somebody else answers 404, as if there were none, while the list and a
  // new one give 403.
  expect((await cole('PUT', path, { name: 'Mine' })).status).toBe(404)
  expect((await call('ada@example.com', 'GET', path)).status).toBe(200)
})
