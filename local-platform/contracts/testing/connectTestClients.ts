import { randomUUID } from 'node:crypto'
import { createContractManagerApi } from '@/contracts/core/api/createContractManagerApi'
import { createContractRecipientApi } from '@/contracts/core/api/createContractRecipientApi'
import { createContractSendApi } from '@/contracts/core/api/createContractSendApi'
import type { TestPlatform } from '../../startTestPlatform'

/** The pages' own clients on a test platform, so that every answer must pass their checks. */
export async function connectTestClients(platform: TestPlatform, email?: string) {
  const { origin } = platform
  const token = await platform.signIn(email)
  const session = { token, apiBase: `${origin}/api`, isCurrent: () => true }
  return {
    sender: { origin, token },
    session,
    manager: createContractManagerApi(session),
    sending: createContractSendApi(session),
    recipient: createContractRecipientApi({ apiBase: session.apiBase }),
  }
}

export type TestClients = Awaited<ReturnType<typeof connectTestClients>>

/** The options of a change that has not been tried before. */
export const freshKey = () => ({ idempotencyKey: randomUUID() })

/** The next request to this path takes effect, but its answer is lost. */
export const loseNextAnswer = (platform: TestPlatform, path: string) =>
  platform.call('POST', '/local/faults', {
    body: { on: `POST /contracts-v1${path}`, loseAnswer: 'cut', times: 1 },
  })
