import { randomUUID } from 'node:crypto'
import { PNG } from 'pngjs'
import type {
  ContractDocument,
  ContractRecipientView,
  ContractSettings,
  ContractSignValue,
  SavedContractTemplate,
} from '@protocol/contracts/records'
import type { SendRequest } from '@protocol/contracts/sending'
import { makeSampleContract, type SampleRole, sampleSignValue } from '../samples/sampleContract'

/** A signed-in manager of a running platform: of a platform test, a browser test or the bench. */
export interface TestSender {
  origin: string
  token: string
}

interface TemplateWishes {
  name?: string
  /** In signing order; "Client" and "Host" when none are named. */
  roles?: SampleRole[]
  pageCount?: number
  settings?: Partial<ContractSettings>
  /** Changes the PDF before its upload. */
  alter?: (pdf: Uint8Array) => Promise<Uint8Array>
}

export interface TestSigner {
  copyId: string
  roleId: string
  name: string
  email: string
  /** The private link; `token` is its fragment. */
  link: string
  token: string
}

const CLIENT_AND_HOST: SampleRole[] = [
  { name: 'Client', kind: 'signer' },
  { name: 'Host', kind: 'host' },
]

async function ask<Answer>(
  origin: string,
  path: string,
  headers: Record<string, string>,
  body?: object,
): Promise<Answer> {
  const isFile = body instanceof Uint8Array
  const response = await fetch(`${origin}/api/contracts-v1${path}`, {
    method: body ? 'POST' : 'GET',
    headers: {
      'Content-Type': isFile ? 'application/pdf' : 'application/json',
      'X-Contract-Request-Key': randomUUID(),
      ...headers,
    },
    body: isFile ? Buffer.from(body) : JSON.stringify(body),
  })
  if (!response.ok) throw new Error(`${path} answered ${response.status}: ${await response.text()}`)
  return (await response.json()) as Answer
}

const askAs = <Answer>({ origin, token }: TestSender, path: string, body?: object) =>
  ask<Answer>(origin, path, { Authorization: `Bearer ${token}` }, body)

/** Makes a PDF of three pages (one turned, one cropped), uploads it, and saves its template. */
export async function saveTestTemplate(sender: TestSender, wishes: TemplateWishes = {}) {
  const { pdf: drawn, template } = await makeSampleContract(wishes.roles ?? CLIENT_AND_HOST, wishes.pageCount)
  const pdf = wishes.alter ? await wishes.alter(drawn) : drawn
  const folder = await askAs<{ id: string }>(sender, '/folders', { name: 'Client agreements' })
  const { templateId } = await askAs<{ templateId: string }>(sender, '/templates', {
    ...template,
    name: wishes.name ?? template.name,
    settings: { ...template.settings, ...wishes.settings },
    folderId: folder.id,
    document: await askAs<ContractDocument>(sender, '/documents', pdf),
  })
  return { pdf, template: await askAs<SavedContractTemplate>(sender, `/templates/${templateId}`) }
}

/** A signer of a sent copy, with their private link. */
export async function readTestSigner(
  sender: TestSender,
  signer: Omit<TestSigner, 'link' | 'token'>,
): Promise<TestSigner> {
  const { copyId, roleId } = signer
  const { url } = await askAs<{ url: string }>(sender, `/copies/${copyId}/signer-link`, {
    revision: 1,
    roleId,
  })
  return { ...signer, link: url, token: new URL(url).hash.slice(1) }
}

/** A PDF, its template and one sent copy. Each signer role gets a person with a fresh address, unless `send` names people. */
export async function sendTestContract(
  sender: TestSender,
  wishes: TemplateWishes & { send?: Partial<SendRequest> } = {},
) {
  const { pdf, template } = await saveTestTemplate(sender, wishes)
  const { templateId, templateRevision, recipients } = template
  const roles = recipients.filter(({ kind }) => kind === 'signer')
  const people =
    wishes.send?.people ??
    roles.map(({ name, roleId }) => ({
      name: `${name} Example`,
      email: `${roleId}.${randomUUID().slice(0, 6)}@client.example`,
    }))
  const request = { requestKey: randomUUID(), templateId, templateRevision, ...wishes.send, people }
  const { copyId } = await askAs<{ copyId: string }>(sender, '/send', request)
  const signerOf = ({ name, email }: { name: string; email: string }, index: number) =>
    readTestSigner(sender, { copyId, roleId: roles[index]?.roleId ?? `shared-signer:${index}`, name, email })
  return {
    pdf,
    template,
    copyId,
    signers: (await Promise.all(people.map(signerOf))) as [TestSigner, ...TestSigner[]],
  }
}

/** Passes the email code, reading it from the outbox. Returns the signer's credentials, as the client takes them. */
export async function openTestLink(
  origin: string,
  { copyId, token, email }: Pick<TestSigner, 'copyId' | 'token' | 'email'>,
) {
  const headers = { 'X-Contract-Signer-Token': token }
  await ask(origin, `/sign/${copyId}/code`, headers, {})
  const mails = (await (await fetch(`${origin}/local/outbox`)).json()) as { to: string; text: string }[]
  const code = /\b\d{6}\b/.exec(mails.find(({ to }) => to === email)?.text ?? '')?.[0]
  const { session } = await ask<{ session: string }>(origin, `/sign/${copyId}/code/verify`, headers, { code })
  return { token, session }
}

async function signAt(
  origin: string,
  path: string,
  headers: Record<string, string>,
  name: string,
  email: string,
  entries: ContractSignValue['values'] = {},
) {
  const { fields, recipientRoleId, revision } = await ask<ContractRecipientView>(origin, path, headers)
  const value = sampleSignValue(fields, recipientRoleId, name, email)
  Object.assign(value.values, entries)
  await ask(origin, `${path}/commands`, headers, { type: 'sign', requestKey: randomUUID(), revision, value })
}

/** A signer opens the link and signs with typed marks, and with these entries. */
export async function signByTestLink(
  origin: string,
  signer: TestSigner,
  entries?: ContractSignValue['values'],
) {
  const { token, session } = await openTestLink(origin, signer)
  const headers = { 'X-Contract-Signer-Token': token, 'X-Contract-Signer-Session': session }
  await signAt(origin, `/sign/${signer.copyId}`, headers, signer.name, signer.email, entries)
}

/** The signed-in user signs their role of the host's side. */
export const signAsTestHost = ({ origin, token }: TestSender, copyId: string, name = 'Hana Host') =>
  signAt(
    origin,
    `/copies/${copyId}/host-sign`,
    { Authorization: `Bearer ${token}` },
    name,
    'host@example.com',
  )

/** A drawn signature as the pad makes it: a wavy line on a clear 640 × 240 picture. */
export function drawTestSignature(waves = 5): Blob {
  const picture = new PNG({ width: 640, height: 240 })
  for (let along = 0; along < 1; along += 0.0002) {
    const x = Math.round(60 + 520 * along + 40 * Math.cos(along * waves * 2 * Math.PI))
    const y = Math.round(120 + (90 - 60 * along) * Math.sin(along * waves * 2 * Math.PI))
    for (const offset of [0, 1, 2, 640, 641, 642, 1280, 1281, 1282])
      picture.data.writeUInt32BE(0x172033ff, (y * 640 + x + offset) * 4)
  }
  return new Blob([new Uint8Array(PNG.sync.write(picture))], { type: 'image/png' })
}
