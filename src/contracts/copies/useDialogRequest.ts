import { useEffect, useRef, useState } from 'react'
import { type ContractFailure, describeContractFailure } from '../core/messages/describeContractFailure'

export type RequestState<Result> =
  | { at: 'idle' }
  | { at: 'running' }
  | { at: 'done'; result: Result }
  | { at: 'failed'; failure: ContractFailure }

/** The one request that a dialog runs at a time. It ends with the dialog; `unconfirmed` words a missing answer. */
export function useDialogRequest<Result>(unconfirmed?: string) {
  const [state, setState] = useState<RequestState<Result>>({ at: 'idle' })
  const running = useRef<AbortController | null>(null)
  useEffect(
    () => () => {
      running.current?.abort()
      running.current = null
    },
    [],
  )

  async function send(request: (signal: AbortSignal) => Promise<Result>) {
    if (running.current) return
    const { signal } = (running.current = new AbortController())
    setState({ at: 'running' })
    const outcome = await request(signal).then(
      (result): RequestState<Result> => ({ at: 'done', result }),
      (error: unknown): RequestState<Result> => ({
        at: 'failed',
        failure: describeContractFailure(error, unconfirmed),
      }),
    )
    if (signal.aborted) return
    running.current = null
    setState(outcome)
  }

  const failure = state.at === 'failed' ? state.failure : null
  return {
    state,
    result: state.at === 'done' ? state.result : undefined,
    failure,
    /** False while it runs, and after a failure that no retry can mend. */
    canSend: state.at !== 'running' && !failure?.endsFlow,
    send: (request: (signal: AbortSignal) => Promise<Result>) => void send(request),
    /** For a changed input: a failure that was about the old one goes away. */
    clearFailure: () =>
      setState((held) => (held.at === 'failed' && !held.failure.endsFlow ? { at: 'idle' } : held)),
  }
}

export type DialogRequest<Result = unknown> = ReturnType<typeof useDialogRequest<Result>>
