import { createLive, type Live } from '@/lib/live/Live'
import { readLiveBranding, type StageBranding } from '@/stage/rules/branding/liveBranding'
import { studioPart } from '../../state/studioPart'

/** How often changes are sent while the host drags a slider or types. */
const SEND_EVERY_MS = 120
/**
 * For this long after a change, the room's answer about that field may be to an earlier change. It
 * is ignored.
 */
const ECHO_MS = 1_500
/** How many times a change without an answer is sent again. */
const MAX_REPEATS = 20

/** The room's brand as this host edits it: changes show at once and reach the room a few times a second. */
export const brandingOf = studioPart(({ room, role }) => {
  let heard = room.get().liveBrandKit
  let ownFields: Partial<StageBranding> = {}
  let sending: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined
  /**
   * The room's brand when the latest change was sent. The room answers a change with a new object.
   */
  let sentOver: unknown
  let repeats = 0
  let isCutOff = false
  const current = createLive(readLiveBranding(heard))

  function show() {
    heard = room.get().liveBrandKit
    current.set({ ...readLiveBranding(heard), ...ownFields })
  }

  /** Changes sent while the connection is broken are lost, so they are sent again afterwards. */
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
      room.get().emitBrandKitUpdate(current.get(), Object.keys(ownFields))
    }, SEND_EVERY_MS)
    clearTimeout(settling)
    settling = setTimeout(settle, ECHO_MS)
  }

  function settle() {
    if (isCutOff) return
    if (heard === sentOver && repeats < MAX_REPEATS) {
      repeats += 1
      return send()
    }
    ownFields = {}
    show()
  }

  /** Whose name is being typed. Whoever stands in for the room's owner may prepare it for them. */
  function readNamedHost(): string {
    const { isHost, isOwner } = role.get()
    return isHost && !isOwner ? '' : (room.get().snapshot?.hostAgoraUid ?? '')
  }

  /** Changes only these fields of the newest brand, so that other hosts' changes stay. */
  function change(fields: Partial<StageBranding>) {
    const isNaming = fields.lowerThirdName !== undefined
    ownFields = { ...ownFields, ...fields, ...(isNaming && { lowerThirdHostUid: readNamedHost() }) }
    repeats = 0
    show()
    send()
  }

  return { current: current as Live<StageBranding>, change }
})
