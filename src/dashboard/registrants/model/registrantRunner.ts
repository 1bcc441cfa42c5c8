import type { QueryClient } from '@tanstack/react-query'
import { recordOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { wait } from '@/lib/async/wait'
import { translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { isTerminal, type Notice, outcomesOf, type RegistrantActionResult, singleNotice } from './outcomes'
import { emailKeyOf, type Registrant, registrationStatus } from './registrant'
import {
  applyOptimisticStatuses,
  type ExpectedStatuses,
  type RegistrantList,
  registrantsKey,
} from './registrantList'
import { registrationCountsQuery } from './registrationCounts'

const SETTLE_AFTER_MS = 400

export interface RunnerState {
  isBusy: boolean
  /** How the last operation went. */
  outcome: Notice | null
  /** Errors and the results of imports. */
  report: Notice | null
  /** By email key, the status that a row had before the change that is under way. */
  pending: ReadonlyMap<string, string>
}

export interface RunOptions {
  /** What the notice says unless the server has words of its own; translated. */
  defaultText: string
  focus?: Notice['focus']
  changes?: ExpectedStatuses
  /** Waits before loading the list again: it may still hold the people who were just removed. */
  deferRefetch?: boolean
}

/** The status that decides which actions a row offers. During a change, this is the old one. */
export const settledStatusOf = (row: Registrant, pending: RunnerState['pending']): string =>
  pending.get(emailKeyOf(row)) ?? row.optimisticFrom ?? registrationStatus(row)

/** Sends the operations of one registrant list, shows their effect at once and settles it against the server. */
export function createRegistrantRunner(client: QueryClient, webinarId: string) {
  const state = createLiveRecord<RunnerState>({
    isBusy: false,
    outcome: null,
    report: null,
    pending: new Map(),
  })
  const readList = () => client.getQueryData<RegistrantList>(registrantsKey(webinarId))

  function refetch(): Promise<void> {
    // If the counts come with a new version, all other views of the registrations load again, too.
    void client.invalidateQueries({ queryKey: registrationCountsQuery(webinarId).queryKey })
    return client.invalidateQueries({ queryKey: registrantsKey(webinarId) })
  }

  function beginChange(changes: ExpectedStatuses) {
    const rows = (readList()?.registrants ?? []).filter((row) => changes.has(emailKeyOf(row)))
    const before = rows.map((row) => [emailKeyOf(row), registrationStatus(row)] as const)
    state.patch({ pending: new Map([...state.get().pending, ...before]) })
    const release = () =>
      state.patch({ pending: new Map([...state.get().pending].filter(([email]) => !changes.has(email))) })
    return { ...applyOptimisticStatuses(client, webinarId, changes), release }
  }

  async function settle(
    change: ReturnType<typeof beginChange> | undefined,
    isAllTerminal: boolean,
    delayMs = 0,
  ) {
    const sinceMs = Date.now()
    if (delayMs > 0) await wait(delayMs)
    await refetch()
    if (!change) return
    await wait(SETTLE_AFTER_MS)
    change.settle(isAllTerminal, sinceMs)
    change.release()
  }

  /** Returns what the server said; null after a failure, which `report` then tells. */
  async function runRegistrantAction<Answer extends RegistrantActionResult>(
    request: () => Promise<Answer>,
    { defaultText, focus, changes, deferRefetch }: RunOptions,
  ): Promise<Answer | null> {
    state.patch({ isBusy: true, report: null })
    const change = changes && beginChange(changes)
    try {
      const answer = await request()
      if (answer.success === false) change?.revert()
      void settle(change, outcomesOf(answer).every(isTerminal), deferRefetch ? SETTLE_AFTER_MS : 0)
      const isManual = readList()?.approvalMode !== 'auto'
      state.patch({ outcome: { ...singleNotice(answer, defaultText, isManual), focus } })
      return answer
    } catch (error) {
      change?.revert()
      void settle(change, false)
      const type = recordOf(error).code === 'STUDIO_MAIL_CAPTURED' ? 'notice' : 'error'
      state.patch({
        report: { type, text: describeFailure(translate, error, translate('Action failed')), focus },
      })
      return null
    } finally {
      state.patch({ isBusy: false })
    }
  }

  return { webinarId, state, readList, runRegistrantAction, refetch }
}
