import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { StepModel } from './StepModel'

/** Keeps a step's model for as long as the step is shown. */
export function useStepModel<Props, State extends object, Model extends StepModel<Props, State>>(
  create: (props: Props) => Model & StepModel<Props, State>,
  props: Props,
): { model: Model; state: State } {
  const [model] = useState(() => create(props))
  useLayoutEffect(() => model.follow(props))
  useEffect(() => model.end, [model])
  return { model, state: useSyncExternalStore(model.subscribe, model.get) }
}
