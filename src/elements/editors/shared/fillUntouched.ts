import { isRecord } from '@protocol/fields'

/** Takes `late` where the draft still equals `began`, and keeps what the person has changed. */
export function fillUntouched<Value>(began: unknown, draft: Value, late: Value): Value {
  if (Object.is(began, draft)) return late
  if (!isRecord(began) || !isRecord(draft) || !isRecord(late)) return draft
  const filled = Object.keys(late).map((key) => [key, fillUntouched(began[key], draft[key], late[key])])
  return { ...draft, ...Object.fromEntries(filled) }
}
