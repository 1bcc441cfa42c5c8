import { createLive, type Live } from '@/lib/live/Live'
import { readLiveBranding, type StageBranding } from '@/stage/rules/branding/liveBranding'
import { studioPart } from '../../state/studioPart'

/** While a slider is dragged or a name typed, the room hears of it this often. */
const SEND_EVERY_MS = 120
/** Until this long after an own change, what the room says of that field may be the echo of an earlier one. */
const ECHO_MS = 1_500
/** How often a change is sent that the room does not answer. */
const MOST_REPEATS = 20

/** The room's brand as this host edits it: changes show at once and reach the room a few times a second. */
export const brandingOf = studioPart(({ room, role }) => {
  let heard = room.get().liveBrandKit
  let ownFields: Partial<StageBranding> = {}
  let sending: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined
  /** The brand that the latest change was sent over: the room answers each with a new one. */
  let sentOver: unknown
  let repeats = 0
  let isCutOff = false
  const current = createLive(readLiveBranding(heard))

  function show() {
    heard = room.get().liveBrandKit
    current.set({ ...readLiveBranding(heard), ...ownFields })
  }

  /** What goes out during a break of the room's link is lost, so it goes out again afterwards. */
  room.subscribe(() => {
    const { liveBrandKit, isRoomJoinConfirmed } = room.get()
    if (liveBrandKit !== heard) show()
    const isBack = isCutOff && isRoomJoinConfirmed
    isCutOff = !isRoomJoinConfirmed
    if (isBack && Object.keys(ownFields).length > 0) send()
  })

  function send() {
    sending ??= setTimeout(() => {
      sending = undefined
      sentOver = heard
      room.get().emitBrandKitUpdate(current.get())
    }, SEND_EVERY_MS)
    clearTimeout(settling)
    settling = setTimeout(settle, ECHO_MS)
  }

  function settle() {
    if (isCutOff) return
    if (heard === sentOver && repeats < MOST_REPEATS) {
      repeats += 1
      return send()
    }
    ownFields = {}
    show()
  }

  /** Whose name is being typed. Whoever stands in for the room's owner may prepare it before they come. */
  function readNamedHost(): string {
    const { isHost, isOwner } = role.get()
    return isHost && !isOwner ? '' : (room.get().snapshot?.hostAgoraUid ?? '')
  }

  /** Lays fields over the newest brand, so that neither a late upload nor a second host's work is undone. */
  function change(fields: Partial<StageBranding>) {
    const isNaming = fields.lowerThirdName !== undefined
    ownFields = { ...ownFields, ...fields, ...(isNaming && { lowerThirdHostUid: readNamedHost() }) }
    repeats = 0
    show()
    send()
  }

  return { current: current as Live<StageBranding>, change }
})
