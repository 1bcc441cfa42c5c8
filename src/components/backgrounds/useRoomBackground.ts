import { useEffect, useMemo, useState } from 'react'
import { text } from '@/lib/language/translate'
import { getUserId, type User } from '@/lib/session/user'
import { DEFAULT_BACKGROUND_COLOR, type BackgroundChoice } from './backgroundChoice'
import {
  getRoomOfferedBackground,
  normalizeBackgroundItem,
  readAccountBackground,
  readRememberedBackground,
  rememberBackground,
} from './backgroundRecords'
import { useBackgroundLibrary, type BackgroundLibrary } from './useBackgroundLibrary'

export const IMAGE_NOT_SAVED = text('The image was not saved. Please try again.')
const LIBRARY_FAILED = text('Your saved backgrounds could not load. Try again.')
const FALLBACK_NOTICE = text(
  'Your saved backgrounds could not load, so a plain backdrop is on. Try again or pick another.',
)
const NO_GRAPHICS_NOTICE = text(
  "Backgrounds and touch-up need graphics acceleration, which this browser can't use right now, so everyone sees your room as it is. Turn off your camera to keep it private.",
)
const WEAK_PHONE_NOTICE = text(
  "This phone can't change your background, so everyone sees your room as it is. Turn off your camera to keep it private.",
)
const WRONG_BROWSER_NOTICE = text(
  'Backgrounds need desktop Chrome or Edge, so everyone sees your room as it is. Turn off your camera to keep it private.',
)

/** How to ask whether this device can draw a background into the camera's picture; null is "not known". */
export interface CameraSupport {
  known: () => boolean | null
  check: () => Promise<boolean | null>
  isGraphicsMissing: () => boolean
  /** True in the phone app, whose engine may offer touch-up even if it can't draw backgrounds. */
  isPhone?: boolean
}

export interface RoomBackgroundOptions {
  roomId?: string | null | undefined
  /** The room or its settings, for the background that it offers. */
  roomSettings?: unknown
  currentUser?: User | null | undefined
  enabled?: boolean
  /** Keeps the choice on this device, for this user and room. */
  remember?: boolean
  /** Starts with the choice that the screen before has made. */
  adoptHandoff?: boolean
  /** Without a camera the choice is only a setting, as in the room editor. */
  camera?: CameraSupport
}

interface Selection {
  choice: BackgroundChoice | null
  explicit: boolean
}

let handoff: (Selection & { userKey: string }) | null = null

/** Lets the next screen that shows the camera start with this one's background. */
export function rememberBackgroundHandoff({
  supported,
  ready,
  userKey,
  choice,
  explicit,
}: RoomBackground): void {
  handoff = supported && ready ? { userKey, choice, explicit } : null
}

function clearBackgroundHandoff(): void {
  handoff = null
}

/** The account's background in this room; pending while its upload is looked up in the library. */
function resolveAccountBackground(user: unknown, library: BackgroundLibrary) {
  const saved = readAccountBackground(user)
  if ('choice' in saved) return saved
  const { id, url } = saved.upload
  const choice = library.items.find((item) => item.url === url || (id !== '' && item.id === id)) ?? null
  if (choice || library.status === 'loaded') return { choice }
  return library.status === 'failed'
    ? { choice: DEFAULT_BACKGROUND_COLOR, isFallback: true }
    : { choice, isPending: true }
}

/** The person's own choice: made here, handed over by the screen before, or remembered. */
function useSelection(
  userKey: string,
  roomId: string,
  { remember = true, adoptHandoff }: RoomBackgroundOptions,
) {
  const scope = `${userKey}:${roomId}`
  const [adopted] = useState(() => (adoptHandoff ? handoff : null))
  const [made, setMade] = useState<(Selection & { scope: string }) | null>(null)
  const [revision, setRevision] = useState(0)
  const isKept = remember && roomId !== ''
  const madeHere = made?.scope === scope ? made : null
  const handedOver = adopted?.userKey === userKey ? adopted : null
  const own = madeHere ?? handedOver
  const remembered = useMemo(
    () => ({ revision, selection: isKept ? readRememberedBackground(userKey, roomId) : null }),
    [isKept, userKey, roomId, revision],
  )

  useEffect(() => {
    if (adoptHandoff) clearBackgroundHandoff()
  }, [adoptHandoff])
  useEffect(() => {
    if (isKept && own?.explicit) rememberBackground(userKey, roomId, own.choice)
  }, [isKept, own, userKey, roomId])

  const retry = () => setRevision((count) => count + 1)
  const select = (choice: BackgroundChoice | null) => {
    setMade({ scope, choice, explicit: true })
    retry()
  }
  return { selection: own ?? remembered.selection, explicit: own?.explicit ?? false, revision, select, retry }
}

/** Which background one user has in one room, and whether this device can show it. Its texts are to be translated. */
export function useRoomBackground(options: RoomBackgroundOptions) {
  const { currentUser, enabled = true, camera } = options
  const userId = getUserId(currentUser)
  const [userKey, roomId] = [userId || 'guest', options.roomId ?? '']
  const { selection, explicit, revision, select, retry } = useSelection(userKey, roomId, options)
  const [probe, setProbe] = useState({ isAsked: false, isAnswered: false })
  const unavailable = enabled && camera?.known() === false
  const supported = enabled && !unavailable
  // A room shows its pictures only to people who are signed in.
  const { library, reload, putFirst } = useBackgroundLibrary(userKey, supported && userId ? roomId : '')

  const wish: { choice: BackgroundChoice | null; isPending?: boolean; isFallback?: boolean } =
    selection ?? resolveAccountBackground(currentUser, library)
  const isWanted = enabled && (wish.choice !== null || !!wish.isPending)
  const mustProbe = enabled && (isWanted || probe.isAsked) && camera?.known() === null
  useEffect(() => {
    // A check without a result ends the wait, too. Applying the background then fails, which leaves
    // the picture dark and offers a retry.
    if (mustProbe) void camera.check().then(() => setProbe({ isAsked: true, isAnswered: true }))
  }, [mustProbe, camera])

  const needsGraphics = unavailable && camera.isGraphicsMissing()
  const skipped = unavailable && isWanted
  const unfitNotice = camera?.isPhone ? WEAK_PHONE_NOTICE : WRONG_BROWSER_NOTICE
  let notice = ''
  if (skipped) notice = needsGraphics ? NO_GRAPHICS_NOTICE : unfitNotice
  else if (supported && wish.isFallback) notice = FALLBACK_NOTICE
  const isProbing = mustProbe && !probe.isAnswered && wish.choice !== null
  const isUndecided = !!wish.isPending || isProbing
  return {
    userKey,
    roomId,
    supported,
    unavailable,
    needsGraphics,
    /** Whether touch-up can be offered together with backgrounds. */
    touchUp: !!camera && (supported || (enabled && !!camera.isPhone)),
    choice: supported ? wish.choice : null,
    /** While this is false, the camera must not be shown. */
    ready: !supported || !camera || !isUndecided,
    explicit,
    /** Rises with each selection and each retry, so that the same choice is applied again. */
    revision,
    skipped,
    notice,
    backgrounds: library.items,
    offeredBackground: getRoomOfferedBackground(options.roomSettings),
    error: library.status === 'failed' ? notice || LIBRARY_FAILED : '',
    select,
    retry,
    reload,
    check: () => setProbe((before) => (before.isAsked ? before : { ...before, isAsked: true })),
    /** Puts a new picture first in the library, and chooses it. */
    add(record: unknown): BackgroundChoice {
      const choice = normalizeBackgroundItem(record)
      if (!choice) throw new Error(IMAGE_NOT_SAVED)
      putFirst(choice)
      select(choice)
      return choice
    },
  }
}

export type RoomBackground = ReturnType<typeof useRoomBackground>
