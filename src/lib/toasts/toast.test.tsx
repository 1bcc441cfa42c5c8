/*
 * Runs the toast functions and their store against a view that is only a map: the methods of
 * sonner are mocked to record what they are given. The clock is fake, so a test shows something,
 * lets time pass with settle, and then reads the map or calls the callbacks the view received. The
 * store outlives each test, which is why toasts and placement are cleared afterwards.
 */
import { toast as sonner, type ExternalToast, type ToastT } from 'sonner'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setToastPlacement, showToast, toast, type ToastPlacement } from './toast'
import { showToastsWith, toastStore } from './toastStore'

interface Shown extends ExternalToast {
  message: unknown
  type: string
}

/** What the view was given, by id; `undefined` as toaster is the main lane. */
let view: Map<string, Shown>

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  view = new Map()
  for (const type of ['message', 'success', 'error', 'info', 'warning', 'loading'] as const) {
    vi.spyOn(sonner, type).mockImplementation((message, data) => {
      // Drawing waits for a timer, so a toast is in the map only after settle. This leaves a gap
      // in which it has been handed over but not drawn.
      setTimeout(() => view.set(String(data?.id), { ...data, message, type }))
      return data?.id ?? ''
    })
  }
  // Deletes at once, unlike drawing: a dismissal that arrives before the timer finds nothing, and
  // the toast would still be drawn after it.
  vi.spyOn(sonner, 'dismiss').mockImplementation((id) => {
    if (id === undefined) view.clear()
    else view.delete(String(id))
    return id ?? ''
  })
  showToastsWith(sonner)
})

afterEach(async () => {
  toast.dismiss()
  setToastPlacement()
  // Has to run before the real clock returns, so that what the two calls above set off still
  // happens on the fake one.
  await settle()
  vi.useRealTimers()
})

/**
 * Even with 0 ms this runs the timers that are due and the promise callbacks around them.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const messages = (toaster?: string) =>
  [...view.values()].filter((shown) => shown.toasterId === toaster).map((shown) => shown.message)
/**
 * The toast must have been drawn, so settle comes first; otherwise reading a property of the
 * result throws.
 */
const shownAs = (id: unknown): Shown => view.get(String(id))!
/** The person closes a toast, or its time runs out. */
const end = (id: unknown, how: 'onDismiss' | 'onAutoClose' = 'onDismiss') => shownAs(id)[how]?.({} as ToastT)

/**
 * Answers have the space from 0 to 100 and notes that from 100 to the given floor. So room(400)
 * leaves notes 300 high, while room(100) leaves them none and they are held back.
 */
const room = (notesFloor: number): ToastPlacement => ({
  left: 0,
  width: 300,
  answers: { edge: 0, floor: 100, compact: false },
  notes: { edge: 100, floor: notesFloor, compact: false },
})

it('calls for what draws toasts, and keeps for it what was said before', async () => {
  // Gives this test modules of its own. The store imported at the top already has its view from
  // beforeEach, so it could not show what happens before one is there.
  vi.resetModules()
  const [fresh, store, { overlaysAreDue }] = await Promise.all([
    import('./toast'),
    import('./toastStore'),
    import('../dialogs/overlays'),
  ])
  const called = vi.fn()
  void overlaysAreDue.then(called)
  const taken = fresh.toast('Taken back')
  fresh.toast.error('Not saved')
  await settle()
  expect(called).toHaveBeenCalled()
  // Taken back before a view is there, so only the other notice may reach it.
  fresh.toast.dismiss(taken)
  store.showToastsWith(sonner)
  await settle()
  expect(messages()).toEqual(['Not saved'])
})

it('takes back a notice that the view is about to draw', async () => {
  const saving = toast.loading('Saving…')
  // Lets promise callbacks run but no timer, which puts the dismissal into the gap before the view
  // draws.
  await Promise.resolve()
  toast.dismiss(saving)
  await settle()
  expect(messages()).toEqual([])
})

it('shows the same notice once, until two seconds after it appeared', async () => {
  expect(toast('Saved')).toBeDefined()
  expect(toast('Saved')).toBeUndefined()
  expect(toast('Saved', { description: 'Draft 2' })).toBeDefined()
  // At 1,500 ms the repeat is refused, and at 2,500 ms it is shown. The refused try doesn't start
  // the two seconds anew, or the last one, only 1,000 ms after it, would be refused as well.
  await settle(1_500)
  expect(toast('Saved')).toBeUndefined()
  await settle(1_000)
  expect(toast('Saved')).toBeDefined()
})

it('takes a record as well as a text, and tells notices made of elements apart by their words', async () => {
  const id = toast({ title: 'Copy failed', description: 'Try again.', variant: 'destructive' })
  await settle()
  expect(shownAs(id)).toMatchObject({ message: 'Copy failed', description: 'Try again.', type: 'error' })
  // A text with options counts as the same notice as a record with these words.
  expect(toast.error('Copy failed', { description: 'Try again.' })).toBeUndefined()
  expect(toast(<b>One</b>)).toBeDefined()
  expect(toast(<b>Two</b>)).toBeDefined()
  expect(toast(<i>Two</i>)).toBeUndefined()
})

it('turns a waiting toast into its result, with a whole duration of its own', async () => {
  const id = toast.loading('Downloading…', { duration: Infinity })
  await settle(60_000)
  expect(shownAs(id).duration).toBe(Infinity)
  // The same id replaces the waiting toast. No duration is given, and the endless one must not be
  // carried over, or the result would stay for good.
  toast.success('Done', { id })
  await settle()
  expect(shownAs(id)).toMatchObject({ message: 'Done', type: 'success', duration: 4_000 })
  expect(toast.success('Done', { id })).toBeUndefined()
  // The description makes it a different notice, so it is accepted under the id it already had.
  expect(toast.success('Done', { id, description: '3 files' })).toBe(id)
})

it('gives a toast that was held back the rest of its time, but time enough to read it', async () => {
  setToastPlacement(room(400))
  const long = toast('Long', { duration: 4_000 })
  const short = toast('Short', { duration: 2_000 })
  await settle(3_500)
  setToastPlacement(room(100))
  await settle(10_000)
  expect(messages('hv-held')).toEqual(['Long', 'Short'])
  // A held notice still counts as present, though more than two seconds have passed since it
  // appeared.
  expect(toast('Long')).toBeUndefined()
  setToastPlacement(room(400))
  await settle()
  // Long had about 500 ms left after 3,500 of its 4,000 and is raised to 3,000. Short gets 2,000,
  // no more than its own duration. The 10 seconds on hold use up nothing.
  expect([shownAs(long).duration, shownAs(short).duration]).toEqual([3_000, 2_000])
})

it('asks one thing at a time in a room, and the next when the first was answered', async () => {
  // The action is what sends a toast to the lane for answers; the one without it goes to the main
  // lane.
  const action = { label: 'Admit', onClick: vi.fn() }
  setToastPlacement(room(400))
  const first = toast('Ada waits', { action })
  toast('Grace waits', { action })
  toast('Recording started')
  await settle()
  expect([messages('hv-answers'), messages('hv-held'), messages()]).toEqual([
    ['Ada waits'],
    ['Grace waits'],
    ['Recording started'],
  ])
  end(first)
  await settle()
  // Checks only that the second is there, since calling a callback does not itself take the first
  // out of the map.
  expect(messages('hv-answers')).toContain('Grace waits')
  setToastPlacement()
  await settle()
  expect(messages()).toContain('Grace waits')
})

it('tells a caller once how its toast ended, and never about one that was replaced', async () => {
  const [first, second, held] = [vi.fn(), vi.fn(), vi.fn()]
  const id = toast('One', { onDismiss: first })
  await settle()
  // Keeps the callbacks handed over with the first toast. A view may call them late, after the
  // replacement, and that must neither reach the first caller nor end the second toast.
  const staleView = shownAs(id)
  toast('Two', { id, onDismiss: second })
  await settle()
  staleView.onDismiss?.({} as ToastT)
  expect(first).not.toHaveBeenCalled()
  end(id)
  end(id)
  expect(second).toHaveBeenCalledTimes(1)

  const shown = toast('Shown', { onDismiss: first })
  await settle()
  toast.dismiss(shown)
  // Nobody is told yet, because the mocked view removes the toast without calling back.
  expect(first).not.toHaveBeenCalled()
  setToastPlacement(room(100))
  // Dismissed before the view has drawn it, so no callback can come from there and the caller has
  // to be told directly.
  toast.dismiss(toast('Held', { onDismiss: held }))
  expect(held).toHaveBeenCalledTimes(1)
})

it('keeps the toast on screen when the view refuses its replacement', async () => {
  toastStore('Before', { id: 'a', dedupKey: 'before' })
  await settle()
  vi.mocked(sonner.message).mockImplementationOnce(() => {
    throw new Error('refused')
  })
  const unhandled = vi.fn()
  // The error is expected to surface as an uncaught one, outside the call that showed the toast.
  // The listener must be in place before that, and it keeps the error from failing the run.
  process.once('uncaughtException', unhandled)
  toastStore('After', { id: 'a', dedupKey: 'after' })
  await settle()
  expect(unhandled).toHaveBeenCalledTimes(1)
  // The words that count for repeats have to match what is on screen, so the old key is back and
  // the refused one is free again.
  expect(toastStore.hasDuplicate('before')).toBe(true)
  expect(toastStore.hasDuplicate('after')).toBe(false)
  expect(shownAs('a').message).toBe('Before')
})

it('gives a handle that changes and removes its toast, and does nothing for a repeat', async () => {
  const onDismiss = vi.fn()
  const handle = showToast({ title: 'Ending meeting…', variant: 'destructive', lang: 'en', onDismiss })
  // A repeat although variant and language differ, because only the title and description are
  // compared.
  const repeat = showToast({ title: 'Ending meeting…' })
  expect(repeat.id).toBe('deduped')
  repeat.dismiss()
  // The patch is laid over the earlier options: the variant stays, while the undefined language
  // replaces "en", so the message is plain text and not an element with a language.
  handle.update({ title: 'Meeting ended', lang: undefined })
  await settle()
  expect(shownAs(handle.id)).toMatchObject({ message: 'Meeting ended', type: 'error', duration: 5_000 })

  const drawn = document.body.appendChild(document.createElement('li'))
  // The mocked view draws no elements, so one is made by hand. The handle finds it by its id,
  // which is also given to the toast as a class.
  drawn.className = `toast ${handle.id}`
  handle.remove()
  // The toast has already ended, so neither a second dismissal nor a late update may call
  // onDismiss again or bring it back.
  handle.dismiss()
  handle.update({ title: 'Too late' })
  await settle()
  expect(drawn.style.display).toBe('none')
  expect(view.has(handle.id)).toBe(false)
  expect(onDismiss).toHaveBeenCalledTimes(1)
  drawn.remove()
})
