import type { ReactNode } from 'react'
import type { ExternalToast, toast as sonner, ToastT } from 'sonner'
import { callForOverlays } from '../dialogs/overlays'
import {
  getToastPlacement,
  hasLaneRoom,
  subscribeToastPlacement,
  type ToastPlacement,
} from './toastPlacement'

type ToastView = typeof sonner

/** What draws the toasts. It is no part of a page's first load: until it is there, the store keeps them. */
let view: ToastView | undefined

export type ToastId = string | number
export type ToastType = 'success' | 'info' | 'warning' | 'error' | 'loading'

export interface StoreOptions extends Omit<ExternalToast, 'toasterId'> {
  type?: ToastType
}

export interface StoredToastOptions extends StoreOptions {
  /** Repeats of a notice are recognized by this. */
  dedupKey?: string
}

type Lane = 'main' | 'answers' | 'held'

/** Toasts that ask something have their own toaster. The "held" one is on no page, to hide them. */
export const ANSWER_TOASTER_ID = 'hv-answers'
const TOASTER_IDS: Record<Lane, string | undefined> = {
  main: undefined,
  answers: ANSWER_TOASTER_ID,
  held: 'hv-held',
}

const DEFAULT_DURATION_MS = 4_000
const SHORTEST_RETURN_MS = 3_000
const REPEAT_WINDOW_MS = 2_000

/** The view merges a toast into an earlier one of its id: these values clear what that one had. */
const NOTHING_LEFT_OVER = {
  description: undefined,
  action: undefined,
  cancel: undefined,
  className: undefined,
  closeButton: undefined,
  dismissible: undefined,
  icon: undefined,
  delete: false,
}

interface ToastContent {
  message: ReactNode
  data: StoreOptions
  dedupKey?: string
  /** When it came on screen, for recognizing repeats; 0 while it is not there. */
  dedupAt: number
  /** It has a button: it waits for an answer. */
  isAnswer: boolean
  revision: number
}

interface ToastEntry extends ToastContent {
  id: ToastId
  lane?: Lane
  shownAt: number
  /** Milliseconds on screen, up to the last change of lane. */
  usedMs: number
  /** Its content has not been shown yet. */
  isFresh: boolean
  /** What the view still shows while the new content is handed to it. */
  previous?: ToastContent
}

const entries = new Map<ToastId, ToastEntry>()
let noticeCount = 0
let revisionCount = 0
let isPassPending = false

function scheduleLayout(): void {
  if (isPassPending) return
  isPassPending = true
  queueMicrotask(() => {
    isPassPending = false
    layOut()
  })
}

function layOut(): void {
  if (!view) {
    if (entries.size > 0) callForOverlays()
    return
  }
  const placement = getToastPlacement()
  let isAnswerShown = false
  for (const entry of entries.values()) {
    const lane = chooseLane(entry, placement, isAnswerShown)
    isAnswerShown ||= lane === 'answers'
    showIn(view, entry, lane)
  }
}

/** Only one question shows at a time. Other toasts wait, too, while their lane has no room. */
function chooseLane(entry: ToastEntry, placement: ToastPlacement | undefined, isAnswerShown: boolean): Lane {
  if (!placement) return 'main'
  if (!entry.isAnswer) return hasLaneRoom(placement.notes) ? 'main' : 'held'
  return !isAnswerShown && hasLaneRoom(placement.answers) ? 'answers' : 'held'
}

function showIn(shownBy: ToastView, entry: ToastEntry, lane: Lane): void {
  if (entry.lane === lane && !entry.isFresh) return
  const now = Date.now()
  const wasShown = entry.shownAt > 0
  const lastShownMs = wasShown ? now - entry.shownAt : 0
  const usedMs = entry.isFresh ? 0 : entry.usedMs + lastShownMs
  try {
    handToView(shownBy, entry, lane, usedMs)
  } catch (error) {
    takeBack(entry)
    throw error
  }
  if (lane === 'held') entry.dedupAt = 0
  else if (entry.isFresh || !wasShown) entry.dedupAt = now
  Object.assign(entry, {
    usedMs,
    lane,
    isFresh: false,
    shownAt: lane === 'held' ? 0 : now,
    previous: undefined,
  })
}

function handToView(shownBy: ToastView, entry: ToastEntry, lane: Lane, usedMs: number): void {
  const { id, data, revision } = entry
  const wholeMs = data.duration || DEFAULT_DURATION_MS
  const isWaiting = data.type === 'loading'
  const closeFor = (callback: 'onDismiss' | 'onAutoClose') => (shown: ToastT) => {
    if (entries.get(id) !== entry || entry.revision !== revision) return
    removeEntry(id)
    entry.data[callback]?.(shown)
  }
  const show = data.type ? shownBy[data.type] : shownBy.message
  show(entry.message, {
    ...NOTHING_LEFT_OVER,
    ...data,
    id,
    toasterId: TOASTER_IDS[lane],
    duration: isWaiting ? Infinity : Math.max(Math.min(wholeMs, SHORTEST_RETURN_MS), wholeMs - usedMs),
    onDismiss: closeFor('onDismiss'),
    onAutoClose: closeFor('onAutoClose'),
  })
}

/** The view refused the new content: the earlier one counts again, or the toast is removed. */
function takeBack(entry: ToastEntry): void {
  if (!entry.lane) {
    entries.delete(entry.id)
    return
  }
  Object.assign(entry, entry.previous, { previous: undefined, isFresh: false })
}

function removeEntry(id: ToastId): ToastEntry | undefined {
  const entry = entries.get(id)
  if (entry) {
    entries.delete(id)
    scheduleLayout()
  }
  return entry
}

/** A replaced toast keeps its old options, but not the endless duration of a finished "loading". */
function mergeOptions(old: StoreOptions | undefined, options: StoreOptions, id: ToastId): StoreOptions {
  const isWaitOver = old?.type === 'loading' && options.type !== 'loading'
  return { ...old, ...(isWaitOver && { duration: undefined }), ...options, id }
}

const contentOf = ({ message, data, dedupKey, dedupAt, isAnswer, revision }: ToastEntry): ToastContent => ({
  message,
  data,
  dedupKey,
  dedupAt,
  isAnswer,
  revision,
})

function put(message: ReactNode, { dedupKey, ...options }: StoredToastOptions = {}): ToastId {
  const id = options.id ?? `hv-notice-${++noticeCount}`
  const old = entries.get(id)
  const data = mergeOptions(old?.data, options, id)
  const content = { message, data, dedupKey, isAnswer: Boolean(data.action || data.cancel) }
  const revision = ++revisionCount
  if (old) {
    if (old.lane) old.previous ??= contentOf(old)
    Object.assign(old, content, { revision, isFresh: true })
  } else {
    entries.set(id, { id, ...content, revision, dedupAt: 0, shownAt: 0, usedMs: 0, isFresh: true })
  }
  scheduleLayout()
  return id
}

/** The argument for a caller's `onDismiss`, for a toast that the view doesn't show. */
const describeUnseen = (entry: ToastEntry): ToastT =>
  ({ ...entry.data, id: entry.id, title: entry.message }) as ToastT

/**
 * The view draws a toast in a timer, which browsers put off after a click. It forgets a dismissal that
 * comes before that, so this waits for the same timers.
 */
function dismissInView(id: ToastId): void {
  setTimeout(() => {
    if (!entries.has(id)) view?.dismiss(id)
  })
}

function dismissOne(id: ToastId): ToastId {
  const entry = removeEntry(id)
  if (!entry || entry.lane) dismissInView(id)
  if (entry?.shownAt === 0) entry.data.onDismiss?.(describeUnseen(entry))
  return id
}

function dismissAll(): ToastId | undefined {
  const unseen = [...entries.values()].filter((entry) => entry.shownAt === 0)
  entries.clear()
  const answer = view?.dismiss()
  for (const entry of unseen) {
    try {
      entry.data.onDismiss?.(describeUnseen(entry))
    } catch {
      // One caller's failure must not keep the others from hearing.
    }
  }
  return answer
}

/** Still new on screen, or not there yet: a repeat would say the same thing twice. */
const isRecent = (entry: ToastEntry, now: number): boolean =>
  entry.isFresh || entry.dedupAt === 0 || now - entry.dedupAt < REPEAT_WINDOW_MS

const COMPARED_OPTIONS = [
  'description',
  'duration',
  'action',
  'cancel',
  'onDismiss',
  'onAutoClose',
  'dismissible',
  'closeButton',
] as const

function hasDuplicate(key: string | undefined, now = Date.now()): boolean {
  return Boolean(key) && [...entries.values()].some((entry) => entry.dedupKey === key && isRecent(entry, now))
}

/** Whether the toast of this id says exactly this already. */
function matchesActive(
  id: ToastId,
  message: ReactNode,
  key: string | undefined,
  type: ToastType | undefined,
  options: StoreOptions = {},
  now = Date.now(),
): boolean {
  const entry = entries.get(id)
  if (!entry || !isRecent(entry, now)) return false
  const isSameContent =
    entry.dedupKey === key && entry.message === message && entry.data.type === (type ?? options.type)
  return isSameContent && COMPARED_OPTIONS.every((name) => entry.data[name] === options[name])
}

const putAs =
  (type: ToastType) =>
  (message: ReactNode, options?: StoredToastOptions): ToastId =>
    put(message, { ...options, type })

subscribeToastPlacement(scheduleLayout)

/** Hands over the view that draws the toasts. Toasts that came before it are shown now. */
export function showToastsWith(drawnBy: ToastView): void {
  view = drawnBy
  scheduleLayout()
}

/** All toasts of the page: one set of ids, replacement in place, and lanes that keep clear of a live room's controls. */
export const toastStore = Object.assign(put, {
  message: put,
  success: putAs('success'),
  info: putAs('info'),
  warning: putAs('warning'),
  error: putAs('error'),
  loading: putAs('loading'),
  dismiss: (id?: ToastId): ToastId | undefined => (id === undefined ? dismissAll() : dismissOne(id)),
  has: (id: ToastId): boolean => entries.has(id),
  hasDuplicate,
  matchesActive,
})
