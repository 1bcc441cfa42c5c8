import { isRecord } from '@protocol/fields'

/** `late` wherever the draft still is as it began; what the person has changed stays. */
export function fillUntouched<Value>(began: unknown, draft: Value, late: Value): Value {
  if (Object.is(began, draft)) return late
  if (!isRecord(began) || !isRecord(draft) || !isRecord(late)) return draft
  const filled = Object.keys(late).map((key) => [key, fillUntouched(began[key], draft[key], late[key])])
  return { ...draft, ...Object.fromEntries(filled) }
}
