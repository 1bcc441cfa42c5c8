/**
 * The values that may still be taken over from an answer: members that have changed since the question was asked hold
 * something newer. Without `since` all may.
 */
export function untouched<State extends object, Values extends Partial<State>>(
  values: Values,
  held: State,
  since: State | undefined,
): Partial<Values> {
  if (!since) return values
  const names = Object.keys(values) as (keyof Values & keyof State)[]
  return Object.fromEntries(
    names.filter((name) => Object.is(held[name], since[name])).map((name) => [name, values[name]]),
  ) as unknown as Partial<Values>
}
