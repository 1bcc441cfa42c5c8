/*
 * Times a full-size email send on a test platform started for it and counts the copies that the
 * send leaves behind. For each of two role counts it saves a template, stores a draft over HTTP,
 * sends that draft twice and counts the copies of the resulting group straight from the records.
 * Each figure pairs a measured value with its aim; judging them is left to the caller.
 */
import { randomUUID } from 'node:crypto'
import { CONTRACT_MAX_ROLES } from '@protocol/contracts/formats'
import { CONTRACT_MAX_BATCH, CONTRACT_MAX_OBSERVERS } from '@protocol/contracts/sending'
import { startTestPlatform } from '../../startTestPlatform'
import { COPIES } from '../copies/copyRecord'
import { saveTestTemplate } from '../testing/sendTestContract'

/**
 * Ids count from zero: `people(2, 'role')` gives `role-0` and `role-1`, which the form below uses
 * as role ids.
 */
const people = (count: number, word: string) =>
  Array.from({ length: count }, (_, index) => ({
    id: `${word}-${index}`,
    name: `${word} ${index}`,
    email: `${word}${index}@client.example`,
  }))

/** Sends the largest batch, of a usual template and of one with the most roles, and asks for each a second time. */
export async function measureBatchSend() {
  const platform = await startTestPlatform()
  try {
    const token = await platform.signIn()
    const post = async (path: string, body: object) =>
      (await platform.call('POST', `/api/contracts-v1${path}`, { token, body })).body
    const figures: { what: string; measured: number; aim: number; isExact?: boolean; unit: string }[] = []
    for (const roleCount of [2, CONTRACT_MAX_ROLES]) {
      const roles = people(roleCount, 'role').map(({ name }) => ({ name, kind: 'signer' as const }))
      const { template } = await saveTestTemplate({ origin: platform.origin, token }, { roles })
      const setup = {
        templateId: template.templateId,
        templateRevision: 1,
        roleId: 'role-0',
        people: people(CONTRACT_MAX_BATCH, 'signer'),
        shared: Object.fromEntries(people(roleCount, 'role').map((person) => [person.id, person])),
        observers: people(CONTRACT_MAX_OBSERVERS, 'observer'),
      }
      const { draftId } = await post('/email-drafts', { setup, requestKey: randomUUID() })
      const startedAt = performance.now()
      const { result } = await post(`/email-drafts/${draftId}/send`, { draftRevision: 1 })
      // Covers the first send request up to its answer, without the saving of the template or
      // draft.
      const tookMs = Math.round(performance.now() - startedAt)
      // Repeats the send with the same draft revision. The copies are counted afterwards, so a
      // repeat that made new ones would push the count past the aim.
      await post(`/email-drafts/${draftId}/send`, { draftRevision: 1 })
      const copies = platform.records.of(COPIES).count({ groupId: result.groupId })
      const batch = `a contract of ${roleCount} roles to ${CONTRACT_MAX_BATCH} signers`
      figures.push(
        { what: `${batch} is sent`, measured: tookMs / 1000, aim: 5, unit: 's' },
        {
          what: `${batch}: after asking twice`,
          measured: copies,
          aim: CONTRACT_MAX_BATCH,
          isExact: true,
          unit: 'copies',
        },
      )
    }
    return figures
  } finally {
    // Stands in `finally`, so the platform is stopped even when a request or a reading of its
    // answer throws.
    await platform.stop()
  }
}
