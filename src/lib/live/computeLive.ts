import type { Live } from './Live'

/**
 * A value that is computed from other live values at some cost. It is computed when somebody reads
 * it, and only if an input has changed. `compute` gets its last answer, so that it can keep the
 * parts that haven't changed.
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
