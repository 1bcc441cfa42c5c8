import { beforeEach, expect, it, vi } from 'vitest'
import { containing } from '../ground/storage/conditions'
import { startLiveTest } from '../live/startLiveTest'
import type { Any } from '../live/TestPage'
import { FILES } from '../services/files/fileStore'
import { ELEMENTS } from '../workspace/elements/libraryRecords'
import { CONTRACT_FILES, sha256Of } from './contractFiles'
import { connectTestClients, freshKey } from './testing/connectTestClients'
import { pdfOf } from './testing/pdfOf'
import { saveTestTemplate } from './testing/sendTestContract'

const way = vi.hoisted(() => ({ raisedBy: 0 }))
vi.mock(import('./pdf/preparation'), async (load) => {
  const { PREPARATION, ...others } = await load()
  return {
    ...others,
    get PREPARATION() {
      return (PREPARATION + way.raisedBy) as typeof PREPARATION
    },
  }
})

const test = startLiveTest()
beforeEach(() => void (way.raisedBy = 0))

const asHost = async (method: string, path: string, body?: object): Promise<Any> =>
  (await test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(), body })).body

async function createContract() {
  const form = new FormData()
  form.append('file', new Blob([pdfOf('You owe nothing.')]), 'nda.pdf')
  const { file_url } = await asHost('POST', '/upload/single', form)
  return asHost('POST', '/entities/element', { type: 'contract', name: 'NDA', data: { file_url } })
}

it('prepares a template and its copies again from the upload when the preparation has changed', async () => {
  const { manager, sender } = await connectTestClients(test.platform)
  const { template } = await saveTestTemplate(sender)
  const { templateId, templateRevision: _, ...content } = template
  const { documentId, sha256, pages } = template.document
  const pdf = await manager.readPdf(documentId)
  const { templateId: derivedId } = await manager.saveTemplate(content, freshKey())
  way.raisedBy = 1
  for (const id of [derivedId, templateId])
    expect((await manager.getTemplate(id)).document.sha256).toBe(sha256)
  // Somebody has downloaded it, and makes another contract of that.
  const again = await manager.uploadPdf(pdf, { ...freshKey(), sha256, pages })
  expect((await manager.readPdf(again.documentId)).size).toBe(pdf.size)

  // Without its upload, a prepared file is kept as it is.
  const files = test.platform.records.of(CONTRACT_FILES)
  files.removeWhere({ id: files.need(documentId).uploadId })
  way.raisedBy = 2
  expect((await manager.getTemplate(templateId)).document.sha256).toBe(sha256)
})

it('does the same with contracts on stage, their duplicates, and copies for other accounts', async () => {
  const { records } = test.platform
  const digestOf = async ({ file_url }: Any) =>
    sha256Of(new Uint8Array(await (await fetch(file_url)).arrayBuffer()))
  const hana = await test.host().enter()
  const shownOnStage = async ({ id, name, data }: Any) => {
    const element = { id, type: 'contract', name, data }
    expect(await hana.ask('meeting-state:element-add', { element })).toMatchObject({ ok: true })
    const { elements } = await hana.ask('meeting-state:stage-sync')
    return digestOf(elements.find((one: Any) => one.id === id).data)
  }

  const own = await createContract()
  const duplicate = await asHost('POST', '/entities/element', { ...own, id: undefined })
  const first = await digestOf(own.data)
  const files = records.of(FILES)
  const both = files.list({ name: containing('nda') })

  // An agency shares such a contract. Whoever takes it gets a copy of the upload, too.
  const [{ elements }] = await asHost('GET', '/element/shared-bundles')
  const { id: sourceElementId } = elements.find(({ type }: Any) => type === 'contract')
  const agency = records.of(ELEMENTS).update(sourceElementId, { data: own.data })
  for (const { id } of both) files.update(id, { ownerId: agency.ownerId })
  const taken = await asHost('POST', '/element/shared-contract-copy', { sourceElementId, roomId: 'demo' })
  expect(files.list({ name: containing('nda'), ownerId: taken.element.ownerId })).toHaveLength(2)

  // As stored before prepared files named their upload.
  for (const { id, ownerId } of both) files.update(id, { ownerId, uploadKey: undefined })
  way.raisedBy = 1
  for (const element of [own, duplicate, taken.element]) expect(await shownOnStage(element)).toBe(first)
})
