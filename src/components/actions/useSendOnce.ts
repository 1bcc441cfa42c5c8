import { useState } from 'react'
import { isFinalRefusal } from '@/lib/api/ApiError'
import { createRequestKeys } from '@/lib/api/requestKeys'

/** The header by which the server knows a repeated request. */
export type KeyHeader = { 'Idempotency-Key': string }

/**
 * For a press that must not act twice. While its outcome is unknown, the same input goes out under the same key;
 * after a failure `readAgain` lets the screen show how things stand.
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
