import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any } from '../../live/TestPage'

const test = startLiveTest()
const SIGNER = { name: 'Tom', email: 'tom@example.com' }
const SIGNATURE = { signerName: 'Tom Berg', signatureData: 'Tom B', signatureType: 'typed' }

async function sendContract() {
  const token = await test.platform.signIn()
  const asHost = (method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, body?: object): Promise<Any> =>
    test.platform.call(method, `/api${path}`, { token, body })
  const record = {
    name: 'Lease',
    status: 'sent',
    fileUrl: 'https://example.com/lease.pdf',
    signers: [SIGNER],
  }
  const { id } = (await asHost('POST', '/entities/contract', record)).body
  const sendLink = async () => {
    const { body } = await asHost('POST', '/contract/local-signature/send', {
      contractId: id,
      signerName: SIGNER.name,
      signerEmail: SIGNER.email,
    })
    return `/api/contract/public-sign/${body.data.signerUrl.split('/').at(-1)}`
  }
  return { asHost, record, path: `/entities/contract/${id}`, sendLink, link: await sendLink() }
}

const open = (link: string) => test.platform.call('GET', link)
const submit = (link: string, body = SIGNATURE) => test.platform.call('POST', `${link}/submit`, { body })

it('signs once by the link, and then locks the contract with its evidence', async () => {
  const { asHost, record, path, link } = await sendContract()
  expect((await open(link)).body).toMatchObject({ data: { name: 'Lease', signerEmail: SIGNER.email } })
  expect((await submit(link)).status).toBe(200)
  expect((await submit(link)).status).toBe(200)
  expect((await submit(link, { ...SIGNATURE, signatureData: 'Other' })).status).toBe(409)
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
})

it('ends a link with the next one, with another signer, and with time', async () => {
  const { asHost, path, link, sendLink } = await sendContract()
  const next = await sendLink()
  expect((await submit(link)).status).toBe(404)
  await asHost('PUT', path, { signers: [{ email: 'other@example.com' }] })
  expect((await submit(next)).status).toBe(404)
  await asHost('PUT', path, { signers: [SIGNER] })
  await test.moveClock(15 * 24 * 60 * 60 * 1000)
  expect((await submit(next)).status).toBe(410)
})

it('takes no signature for a document that was replaced while the signer read the old one', async () => {
  const { asHost, path, link } = await sendContract()
  await open(link)
  await asHost('PUT', path, { fileUrl: 'https://example.com/dearer-lease.pdf' })
  expect((await submit(link)).status).toBe(409)
  await open(link)
  expect((await submit(link)).status).toBe(200)
})
