import { useState } from 'react'
import { createRequestKeys, sendUnderKey } from '@/lib/api/requestKeys'

/** The header by which the server knows a repeated request. */
export type KeyHeader = { 'Idempotency-Key': string }

/**
 * For a press that must not act twice. If its outcome is unknown, the next press with the same
 * input carries the same key. After a failure, `readAgain` reloads what the screen shows.
 */
export function useSendOnce<Input, Result>(
  kind: string,
  send: (input: Input, headers: KeyHeader) => Promise<Result>,
  readAgain: () => unknown,
): (input: Input) => Promise<Result> {
  const [keys] = useState(() => createRequestKeys(kind))
  return async (input) => {
    try {
      return await sendUnderKey(keys, input, (key) => send(input, { 'Idempotency-Key': key }))
    } catch (failure) {
      void readAgain()
      throw failure
    }
  }
}
