import { createLive, type Live } from '@/lib/live/Live'
import { readLiveBranding, type StageBranding } from '@/stage/rules/branding/liveBranding'
import { studioPart } from '../../state/studioPart'

/** While a slider is dragged or a name typed, the room hears of it this often. */
const SEND_EVERY_MS = 120
/** Until this long after an own change, what the room says may be the echo of an earlier one. */
const ECHO_MS = 1_500

/** The room's brand as this host edits it: changes show at once and reach the room a few times a second. */
export const brandingOf = studioPart(({ room }) => {
  const current = createLive(readLiveBranding(room.get().liveBrandKit))
  let heard = room.get().liveBrandKit
  let sending: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined

  function followRoom() {
    heard = room.get().liveBrandKit
    if (!settling) current.set(readLiveBranding(heard))
  }
  room.subscribe(() => room.get().liveBrandKit !== heard && followRoom())

  /** Lays fields over the newest brand, so that an upload that ends late undoes nothing. */
  function change(fields: Partial<StageBranding>) {
    current.update((branding) => ({ ...branding, ...fields }))
    sending ??= setTimeout(() => {
      sending = undefined
      room.get().emitBrandKitUpdate(current.get())
    }, SEND_EVERY_MS)
    clearTimeout(settling)
    settling = setTimeout(() => {
      settling = undefined
      followRoom()
    }, ECHO_MS)
  }

  return { current: current as Live<StageBranding>, change }
})
