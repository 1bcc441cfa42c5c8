type HoldStep = (event: PopStateEvent) => void

let holdStep: HoldStep | null = null

/** Listens for Back and Forward. Call it once, before the router exists, so that it hears first. */
export const watchHistorySteps = (): void => window.addEventListener('popstate', (event) => holdStep?.(event))

/**
 * Calls `hold` at each step back or forward, until the returned function is called. With
 * `stopImmediatePropagation`, `hold` keeps the step from the router.
 */
export function holdHistorySteps(hold: HoldStep): () => void {
  holdStep = hold
  return () => {
    if (holdStep === hold) holdStep = null
  }
}
