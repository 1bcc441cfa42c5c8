type HoldStep = (event: PopStateEvent) => void

let holdStep: HoldStep | null = null

/** Lets the browser's Back and Forward be heard before the router acts on them. Called once, before it is there. */
export const watchHistorySteps = (): void => window.addEventListener('popstate', (event) => holdStep?.(event))

/** Hears of each step until the answer is called; `stopImmediatePropagation` keeps it from everybody else. */
export function holdHistorySteps(hold: HoldStep): () => void {
  holdStep = hold
  return () => {
    if (holdStep === hold) holdStep = null
  }
}
