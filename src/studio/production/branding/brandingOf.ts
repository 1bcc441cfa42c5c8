import { createLive, type Live } from '@/lib/live/Live'
import { readLiveBranding, type StageBranding } from '@/stage/rules/branding/liveBranding'
import { studioPart } from '../../state/studioPart'

/** While a slider is dragged or a name typed, the room hears of it this often. */
const SEND_EVERY_MS = 120
/** Until this long after an own change, what the room says of that field may be the echo of an earlier one. */
const ECHO_MS = 1_500

/** The room's brand as this host edits it: changes show at once and reach the room a few times a second. */
export const brandingOf = studioPart(({ room }) => {
  let heard = room.get().liveBrandKit
  let ownFields: Partial<StageBranding> = {}
  let sending: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined
  const current = createLive(readLiveBranding(heard))

  function show() {
    heard = room.get().liveBrandKit
    current.set({ ...readLiveBranding(heard), ...ownFields })
  }
  room.subscribe(() => room.get().liveBrandKit !== heard && show())

  /** Lays fields over the newest brand, so that neither a late upload nor a second host's work is undone. */
  function change(fields: Partial<StageBranding>) {
    ownFields = { ...ownFields, ...fields }
    show()
    sending ??= setTimeout(() => {
      sending = undefined
      room.get().emitBrandKitUpdate(current.get())
    }, SEND_EVERY_MS)
    clearTimeout(settling)
    settling = setTimeout(() => {
      ownFields = {}
      show()
    }, ECHO_MS)
  }

  return { current: current as Live<StageBranding>, change }
})
