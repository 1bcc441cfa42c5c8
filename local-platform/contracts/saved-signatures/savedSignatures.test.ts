import { randomBytes, randomUUID } from 'node:crypto'
import { PNG } from 'pngjs'
import { expect, it, onTestFinished } from 'vitest'
import { createContractSignatureProfileClient } from '@/contracts/core/api/createContractSignatureProfileClient'
import { startTestPlatform } from '../../startTestPlatform'
import { connectTestClients } from '../testing/connectTestClients'

const TYPED = { kind: 'signature', label: 'Work', text: 'Hana Host', font: 'script' } as const
const on = (expectedVersion: number) => ({ expectedVersion, operationEpoch: 1, requestKey: randomUUID() })

async function connect() {
  const platform = await startTestPlatform()
  onTestFinished(() => platform.stop())
  return createContractSignatureProfileClient((await connectTestClients(platform)).session)
}

it('keeps a default for each list, and makes each change once and on the current version', async () => {
  const client = await connect()
  const add = { ...TYPED, ...on(0) }
  const { defaultSignatureId: first } = await client.mutate('add', null, add)
  expect(await client.mutate('add', null, { ...add, expectedVersion: 1 })).toMatchObject({
    version: 1,
    entries: [{ method: 'typed' }],
  })
  await expect(client.mutate('add', null, { ...TYPED, ...on(0) })).rejects.toMatchObject({
    code: 'profile_version_conflict',
    status: 409,
  })
  const second = (await client.mutate('add', null, { ...TYPED, ...on(1) })).entries[1]?.id

  await expect(client.mutate('delete', first, on(2))).rejects.toMatchObject({ code: 'invalid_request' })
  expect(await client.mutate('edit', second, { ...on(2), label: ' Home ' })).toMatchObject({
    defaultSignatureId: first,
  })
  await client.mutate('delete', first, { ...on(3), replacementDefaultId: second })
  expect(await client.get()).toMatchObject({
    entries: [{ label: 'Home' }],
    defaultSignatureId: second,
    defaultInitialsId: null,
  })
  expect(await client.mutate('delete', second, on(4))).toMatchObject({
    entries: [],
    defaultSignatureId: null,
  })
})

it('refuses a picture that is so large that the profile could never be read again', async () => {
  const client = await connect()
  const noise = Object.assign(new PNG({ width: 120, height: 120 }), { data: randomBytes(120 * 120 * 4) })
  const picture = {
    kind: 'initials',
    label: 'Noise',
    method: 'drawn',
    image: PNG.sync.write(noise).toString('base64'),
  } as const
  const fill = async () => {
    for (let version = 0; version < 20; version += 1)
      await client.mutate('add', null, { ...picture, ...on(version) })
  }
  await expect(fill()).rejects.toMatchObject({ code: 'profile_full', status: 413 })
  expect((await client.get()).entries).toHaveLength(13)
})
