import { useState } from 'react'
import { isFinalRefusal } from '@/lib/api/ApiError'
import { createRequestKeys } from '@/lib/api/requestKeys'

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
      const result = await send(input, { 'Idempotency-Key': keys.keyFor(input) })
      keys.forget(input)
      return result
    } catch (failure) {
      if (isFinalRefusal(failure)) keys.forget(input)
      void readAgain()
      throw failure
    }
  }
}
