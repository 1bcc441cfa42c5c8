/*
 * Keeps the engine's picture of the video tiles in step with the page. While tiles are registered,
 * a frame loop measures them, cuts the backdrops, arms the small window and sends the list when
 * its text has changed. Sends do not overlap: a change during one is picked up by a later sync.
 * Registration, release and the setters change the module's shared state, and most of them sync at
 * once rather than wait for a frame.
 */
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { NATIVE_LOCAL_UID } from '../bridge/nativeEvents'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { cutBackdropHoles } from './cutBackdropHoles'
import {
  measureNativeTile,
  pictureInPictureLayout,
  type NativeTile,
  type NativeTileGeometry,
  type TileRender,
} from './tileGeometry'
import './nativeTiles.css'

const NATIVE_TILES_RETRY_MS = 1_000
const PICTURE_IN_PICTURE_ASPECT = { width: 3, height: 4 }
const CLEAR = 'data-native-clear'

const tiles = new Set<NativeTile>()
let tileCount = 0
/**
 * The pending frame request; null means that no loop runs.
 */
let frame: number | null = null
let cleared = new Set<HTMLElement>()
let pageBackdrop: HTMLElement | null = null

/**
 * `lastText` is the list last handed over, as JSON. Clearing it makes an unchanged list count as
 * new, and `notBefore` holds sends back after a failure.
 */
const sending = { lastText: '', notBefore: 0, isUnderWay: false }
const pictureInPicture = {
  isActive: false,
  isEngineLive: false,
  isSuppressed: false,
  lastArmed: null as boolean | null,
  speakerUid: null as number | null,
  waiting: [] as (() => void)[],
}

/** Makes the page see-through down to its tiles, and gives it a backdrop for as long as there are any. */
function clearPage() {
  const root = document.documentElement
  const ancestors = new Set<HTMLElement>()
  for (const { element } of tiles)
    for (let node = element.parentElement; node && node !== root; node = node.parentElement)
      ancestors.add(node)
  // Compares with the last set, so ancestors shared by old and new tiles are not touched.
  for (const node of cleared) if (!ancestors.has(node)) node.removeAttribute(CLEAR)
  for (const node of ancestors) if (!cleared.has(node)) node.setAttribute(CLEAR, '')
  cleared = ancestors
  root.classList.toggle('hv-native-video', tiles.size > 0)
  pageBackdrop ??= Object.assign(document.createElement('div'), { className: 'hv-native-page-backdrop dark' })
  pageBackdrop.dataset.nativeBackdrop = ''
  if (tiles.size === 0) pageBackdrop.remove()
  else if (!pageBackdrop.isConnected) document.body.append(pageBackdrop)
}

function updatePictureInPictureArming(measured: readonly NativeTileGeometry[]) {
  const { isEngineLive, isSuppressed, lastArmed } = pictureInPicture
  // Takes the measured tiles, not the small window's layout, which would mark even the own tile
  // visible. The own video alone does not arm the window.
  const showsSomebody = measured.some(({ uid, visible }) => visible && uid !== NATIVE_LOCAL_UID)
  const isArmed = isEngineLive && !isSuppressed && showsSomebody
  // `lastArmed` is null after the engine goes live or stops, which equals neither answer, so the
  // state is told anew.
  if (isArmed === lastArmed) return
  pictureInPicture.lastArmed = isArmed
  const { width, height } = PICTURE_IN_PICTURE_ASPECT
  void NativeVoiceClient.setPictureInPicture(isArmed, width, height)
}

async function sendNativeTiles(list: readonly NativeTileGeometry[]) {
  sending.isUnderWay = true
  try {
    await NativeVoiceClient.setTiles(list)
  } catch (error) {
    logger.warn('[NativeTiles] setTiles failed', errorMessageOf(error))
    sending.lastText = ''
    // The frame loop would otherwise try again about every 16 ms. The timer is needed as well,
    // because no frames come while the page is hidden or has no tiles.
    sending.notBefore = Date.now() + NATIVE_TILES_RETRY_MS
    setTimeout(syncNativeTiles, NATIVE_TILES_RETRY_MS)
  }
  sending.isUnderWay = false
  // If tiles are left, the next frame sends later changes anyway.
  if (frame === null || document.hidden) syncNativeTiles()
}

/** Measures the tiles, and tells the engine when they are not where it believes them. */
function syncNativeTiles(): void {
  const now = performance.now()
  const measured = [...tiles].map((tile) => measureNativeTile(tile, now))
  const { isActive, speakerUid } = pictureInPicture
  const list = isActive ? pictureInPictureLayout(measured, speakerUid) : measured
  // Done on each sync, even if nothing is sent, since a backdrop can move or appear while the
  // tiles stay put.
  cutBackdropHoles(list)
  updatePictureInPictureArming(measured)
  const text = JSON.stringify(list)
  // A tile that comes to rest loses its `animate` entry, so the text differs once more and the
  // engine hears of the final state. A change skipped here stays unequal to `lastText` and goes
  // out later.
  if (text === sending.lastText || sending.isUnderWay || Date.now() < sending.notBefore) return
  // Set before the send begins; a failure clears it again.
  sending.lastText = text
  void sendNativeTiles(list)
}

function followFrames() {
  frame = tiles.size > 0 ? requestAnimationFrame(followFrames) : null
  syncNativeTiles()
}

/** Has the engine draw somebody's video behind an element, wherever that moves, until it is released. */
export function registerNativeTile(element: HTMLElement, uid: number, render: TileRender) {
  // Without a last move, the first measurement counts as a placement and not as a glide.
  const tile: NativeTile = { id: `tile-${++tileCount}`, uid, element, render, lastMove: null }
  tiles.add(tile)
  clearPage()
  frame ??= requestAnimationFrame(followFrames)
  return {
    element,
    setRender: (next: TileRender) => void (tile.render = next),
    release() {
      // A second release finds the tile gone and changes nothing.
      if (!tiles.delete(tile)) return
      clearPage()
      // Does not wait for a frame, so the last release sends the empty list even if the page is
      // hidden.
      syncNativeTiles()
    },
  }
}

/** The engine has started anew, and knows no tile. */
export function resetNativeTileSync(): void {
  // Also lifts the pause after a failed send, which concerned the engine before its restart.
  Object.assign(sending, { lastText: '', notBefore: 0 })
  syncNativeTiles()
}

export function setNativeTilesLive(isLive: boolean): void {
  Object.assign(pictureInPicture, { isEngineLive: isLive, lastArmed: null })
  syncNativeTiles()
}

/** While the screen is shared, the small window would be shared with it. */
export function suppressNativePictureInPicture(isSuppressed: boolean): void {
  pictureInPicture.isSuppressed = isSuppressed
  syncNativeTiles()
}

export function setPictureInPictureActive(isActive: boolean): void {
  pictureInPicture.isActive = isActive
  document.documentElement.classList.toggle('hv-pip', isActive)
  // `isActive` is already false here and the list is emptied first, so an action that calls
  // `runAfterPictureInPicture` again runs its own action at once.
  if (!isActive) for (const action of pictureInPicture.waiting.splice(0)) action()
  syncNativeTiles()
}

export function setPictureInPictureSpeaker(uid: number): void {
  if (uid === pictureInPicture.speakerUid) return
  pictureInPicture.speakerUid = uid
  // Outside the small window the speaker does not affect the layout.
  if (pictureInPicture.isActive) syncNativeTiles()
}

/** Runs now, or when the page can be seen again. */
export function runAfterPictureInPicture(action: () => void): void {
  if (pictureInPicture.isActive) pictureInPicture.waiting.push(action)
  else action()
}
