import type { Navigator } from 'react-router'
import { recordOf } from '@protocol/fields'
import { holdHistorySteps } from './historySteps'
import { type AskToDiscard, unsavedWork } from './unsavedWork'

/** Asks each editor's question, the newest first. Editors that share a question ask it once. */
async function mayLoseWork(): Promise<boolean> {
  const ids = [...unsavedWork.keys()]
  for (const ask of new Set([...unsavedWork.values()].toReversed())) if (!(await ask())) return false
  for (const id of ids) unsavedWork.delete(id)
  return true
}

let wayOut: (() => void) | null = null

/**
 * Goes on at once, or after the person agrees to lose all unsaved work. If they choose another way
 * out meanwhile, the last one counts.
 */
export async function askToLeave(go: () => void): Promise<void> {
  if (unsavedWork.size === 0) return go()
  const isAsking = wayOut !== null
  wayOut = go
  if (isAsking) return
  const mayLeave = await mayLoseWork().catch(() => false)
  const chosen = wayOut
  wayOut = null
  if (mayLeave) chosen()
}

/** Beside the path, these parameters decide which screen shows: in the console, and in its staff's part. */
const SCREEN_PARAMETERS = ['tab', 'platformTab', 'platformUser']

/** The part of an address that decides which screen shows. A change of any other parameter stays on the screen. */
function placeOf({ pathname, search }: Pick<URL, 'pathname' | 'search'>): string {
  const query = new URLSearchParams(search)
  return [pathname, ...SCREEN_PARAMETERS.map((name) => query.get(name) ?? '')].join('?')
}

/** The router's number for this entry of the browser's history; null for a jump within the page. */
function positionOf(state: unknown): number | null {
  const { idx } = recordOf(state)
  return typeof idx === 'number' ? idx : null
}

function askBrowser(event: BeforeUnloadEvent): void {
  if (unsavedWork.size > 0) event.preventDefault()
}

function watchWaysOut(router: Navigator): () => void {
  let own = positionOf(history.state)
  // The browser has already changed the address. So the step is taken back at once, and repeated if
  // the person agrees.
  const letStepsGo = holdHistorySteps((event) => {
    const next = positionOf(event.state)
    if (next === null || own === null || unsavedWork.size === 0) {
      own = next
      return
    }
    event.stopImmediatePropagation()
    const steps = next - own
    if (steps === 0) return
    history.go(-steps)
    void askToLeave(() => history.go(steps))
  })

  const { push, replace } = router
  const hold =
    (move: Navigator['push']): Navigator['push'] =>
    (to, ...more) => {
      const go = () => {
        move(to, ...more)
        own = positionOf(history.state)
      }
      const next = new URL(router.createHref(to), location.href)
      if (placeOf(next) === placeOf(location)) go()
      else void askToLeave(go)
    }
  Object.assign(router, { push: hold(push), replace: hold(replace) })
  window.addEventListener('beforeunload', askBrowser)
  return () => {
    letStepsGo()
    Object.assign(router, { push, replace })
    window.removeEventListener('beforeunload', askBrowser)
  }
}

let stopWatching: (() => void) | null = null

/**
 * Asks before an editor's unsaved work is lost, until the returned function is called: when the
 * person closes the page, steps back or opens another place. The router cannot wait for an answer,
 * so its `push` and `replace` are replaced meanwhile.
 */
export function holdUnsavedWork(id: string, ask: AskToDiscard, router: Navigator): () => void {
  unsavedWork.set(id, ask)
  stopWatching ??= watchWaysOut(router)
  return () => {
    unsavedWork.delete(id)
    if (unsavedWork.size > 0) return
    stopWatching?.()
    stopWatching = null
  }
}
