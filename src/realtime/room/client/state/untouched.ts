/**
 * The values of an answer that may still be applied. Members that have changed since the request
 * hold something newer. Without `since`, all values may be applied.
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
