import type { Live } from './Live'

/**
 * A value that is costly to work out from other live values. It is worked out when somebody asks, and only when one
 * of its inputs is another than before; `compute` gets its last answer, to keep what has not changed.
 */
export function computeLive<const Inputs extends readonly unknown[], Value>(
  sources: readonly Live<unknown>[],
  readInputs: () => Inputs,
  compute: (inputs: Inputs, before: Value | undefined) => Value,
): Live<Value> {
  let last: { inputs: Inputs; value: Value } | undefined
  return {
    get() {
      const inputs = readInputs()
      if (!last?.inputs.every((input, index) => Object.is(input, inputs[index])))
        last = { inputs, value: compute(inputs, last?.value) }
      return last.value
    },
    subscribe(onChange) {
      const ends = sources.map((source) => source.subscribe(onChange))
      return () => ends.forEach((end) => end())
    },
  }
}
